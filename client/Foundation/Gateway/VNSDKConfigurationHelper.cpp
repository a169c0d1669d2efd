#include "VNSDKConfigurationHelper.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Call/VNSDKErrorResponse.h"
#include "Gateway/Call/WexoService.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/Configuration/VNSDKPersistentStorage.h"
#include "platform/NotificationCenter.h"

#include <QDateTime>
#include <QSysInfo>
#include <QTimer>

namespace {

// Set once this machine has been given an identifier.
const QString knownDeviceKey = QStringLiteral("is newiphone");

QString outerData(const WexoExtResponse& response, const QString& name) {
    return response.json.value(QStringLiteral("data")).toMap().value(name).toString();
}

} // namespace

VNSDKConfigurationHelper::VNSDKConfigurationHelper(WexoService& service, VNSDKConfiguration& configuration,
                                                   VNSDKPersistentStorage& storage,
                                                   platform::UserDefaults& defaults,
                                                   std::chrono::milliseconds retryStep)
    : m_service(service), m_configuration(configuration), m_storage(storage), m_defaults(defaults),
      m_retryStep(retryStep) {}

void VNSDKConfigurationHelper::ajustTime() {
    const auto request =
        std::make_shared<WexoExtRequest>(QStringLiteral("wexo.common.getTimestamp"), QStringLiteral("*"));
    request->succeeded = [self = QPointer(this)](const WexoExtResponse& response) {
        const double gatewayTime = outerData(response, QStringLiteral("t")).toDouble() / 1000;
        if (!self || gatewayTime <= 0)
            return;
        const double offset = gatewayTime - double(QDateTime::currentMSecsSinceEpoch()) / 1000;
        self->m_configuration.setTimestampOffset(offset);
        self->m_storage.setValue(VNSDKPersistentStorage::timestampOffsetKey, offset);
        self->m_storage.flush();
        emit self->timeAdjusted();
    };
    m_service.send(request);
}

void VNSDKConfigurationHelper::initDeviceInfo() {
    if (!m_configuration.deviceID().isEmpty())
        return;
    const auto request =
        std::make_shared<WexoExtRequest>(QStringLiteral("wexo.sys.newDeviceId"), QStringLiteral("4.0"));
    request->parameters = deviceDescription();
    const auto settle = [self = QPointer(this)](const WexoExtResponse& response) {
        if (!self)
            return;
        const QString device = outerData(response, QStringLiteral("device_id"));
        if (!response.isSucceed() || device.isEmpty()) {
            LQLog(QStringLiteral("Gateway"), QStringLiteral("从服务器获取deviceID失败 error:") +
                                                 VNSDKErrorResponse::from(response).description());
            self->m_retryDelay += self->m_retryStep;
            QTimer::singleShot(self->m_retryDelay, self, &VNSDKConfigurationHelper::initDeviceInfo);
            return;
        }
        self->m_retryDelay = {};
        self->m_configuration.setDeviceID(device);
        self->m_defaults.setValue(knownDeviceKey, QStringLiteral("is not fist"));
        platform::NotificationCenter::defaultCenter().post(QStringLiteral("kVNSDKNetworkSDKDeviceIDChange"));
    };
    request->succeeded = settle;
    request->failed = settle;
    m_service.send(request);
}

QVariantMap VNSDKConfigurationHelper::deviceDescription() const {
    const QString zkdid = m_configuration.zkdid();
    const QString previous = m_configuration.previousDeviceID();
    QVariantMap description{
        {QStringLiteral("device_global_id"), zkdid},
        {QStringLiteral("c0"), QStringLiteral("apple")},
        {QStringLiteral("c1"), QSysInfo::currentCpuArchitecture()},
        {QStringLiteral("c2"), zkdid},
        {QStringLiteral("c3"), QStringLiteral("0987654321")},
        {QStringLiteral("c4"), zkdid},
        {QStringLiteral("c5"), QStringLiteral("CPUID")},
        {QStringLiteral("c6"), QStringLiteral("SDCARDID")},
        {QStringLiteral("new_id_rule"), QStringLiteral("true")},
    };
    if (!previous.isEmpty())
        description.insert(QStringLiteral("old_device_id"), previous);
    else if (!m_defaults.contains(knownDeviceKey))
        description.insert(QStringLiteral("new_device"), QStringLiteral("true"));
    return description;
}
