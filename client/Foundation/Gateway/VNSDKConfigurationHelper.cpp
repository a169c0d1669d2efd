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

using namespace Qt::StringLiterals;

namespace {

// Set once this machine has been given an identifier.
const QString knownDeviceKey = u"is newiphone"_s;

QString outerData(const WexoExtResponse& response, const QString& name) {
    return response.json.value(u"data"_s).toMap().value(name).toString();
}

} // namespace

VNSDKConfigurationHelper::VNSDKConfigurationHelper(WexoService& service, VNSDKConfiguration& configuration,
                                                   VNSDKPersistentStorage& storage,
                                                   platform::UserDefaults& defaults,
                                                   std::chrono::milliseconds retryStep)
    : service_(service), configuration_(configuration), storage_(storage), defaults_(defaults),
      retryStep_(retryStep) {}

void VNSDKConfigurationHelper::appDidFinishLaunching() {
    ajustTime();
    initDeviceInfo();
}

void VNSDKConfigurationHelper::appBecomeActive() {
    if (std::exchange(launched_, true))
        ajustTime();
}

void VNSDKConfigurationHelper::ajustTime() {
    const auto request = std::make_shared<WexoExtRequest>(u"wexo.common.getTimestamp"_s, u"*"_s);
    request->succeeded = [self = QPointer(this)](const WexoExtResponse& response) {
        const double gatewayTime = outerData(response, u"t"_s).toDouble() / 1000;
        if (!self || gatewayTime <= 0)
            return;
        const double offset = gatewayTime - double(QDateTime::currentMSecsSinceEpoch()) / 1000;
        self->configuration_.setTimestampOffset(offset);
        self->storage_.setValue(VNSDKPersistentStorage::timestampOffsetKey, offset);
        self->storage_.flush();
        emit self->timeAdjusted();
    };
    service_.send(request);
}

void VNSDKConfigurationHelper::initDeviceInfo() {
    if (!configuration_.deviceID().isEmpty())
        return;
    const auto request = std::make_shared<WexoExtRequest>(u"wexo.sys.newDeviceId"_s, u"4.0"_s);
    request->parameters = deviceDescription();
    const auto settle = [self = QPointer(this)](const WexoExtResponse& response) {
        if (!self)
            return;
        const QString device = outerData(response, u"device_id"_s);
        if (!response.isSucceed() || device.isEmpty()) {
            LQLog(u"Gateway"_s,
                  u"从服务器获取deviceID失败 error:"_s + VNSDKErrorResponse::from(response).description());
            self->retryDelay_ += self->retryStep_;
            QTimer::singleShot(self->retryDelay_, self, &VNSDKConfigurationHelper::initDeviceInfo);
            return;
        }
        self->retryDelay_ = {};
        self->configuration_.setDeviceID(device);
        self->defaults_.setValue(knownDeviceKey, u"is not fist"_s);
        platform::NotificationCenter::defaultCenter().post(u"kVNSDKNetworkSDKDeviceIDChange"_s);
    };
    request->succeeded = settle;
    request->failed = settle;
    service_.send(request);
}

QVariantMap VNSDKConfigurationHelper::deviceDescription() const {
    const QString zkdid = configuration_.zkdid();
    const QString previous = configuration_.previousDeviceID();
    QVariantMap description{
        {u"device_global_id"_s, zkdid},
        {u"c0"_s, u"apple"_s},
        {u"c1"_s, QSysInfo::currentCpuArchitecture()},
        {u"c2"_s, zkdid},
        {u"c3"_s, u"0987654321"_s},
        {u"c4"_s, zkdid},
        {u"c5"_s, u"CPUID"_s},
        {u"c6"_s, u"SDCARDID"_s},
        {u"new_id_rule"_s, u"true"_s},
    };
    if (!previous.isEmpty())
        description.insert(u"old_device_id"_s, previous);
    else if (!defaults_.contains(knownDeviceKey))
        description.insert(u"new_device"_s, u"true"_s);
    return description;
}
