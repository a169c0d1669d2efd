#include "VNRestSendService.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Gateway/Transport/VNSDKConnection.h"
#include "Statistics/Telemetry/Dictionary/TelemetryDictionary.h"
#include "platform/MachineDescription.h"
#include "platform/SerialQueue.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
#include <QRandomGenerator>
#include <QScreen>
#include <QSysInfo>

#include <semaphore>

namespace {

QUrl uploadUrl() {
    QUrl url = LQServiceSettings::developmentService();
    if (url.isEmpty())
        url = QUrl(QStringLiteral("https://") + LQServiceSettings::telemetryHost);
    url.setPath(QStringLiteral("/rest/ur"));
    // The uploader's own identity, the same for every event and user.
    url.setQuery(QStringLiteral("ak=73960814&av=1.0&c=Statistic%40mirrak.1.0.6&v=1.0"
                                "&s=00000000000000000000000000000000&d=AAAAAAAAAAAAAAAAAAAAAA%3D%3D"
                                "&sv=2.0.5_m3&p=iPhone%20OS&t=2842537911&u=&type=rest"));
    return url;
}

HttpRequest uploadRequest(const QByteArray& package) {
    const QByteArray boundary = "--iphone_BOUNDARY--";
    HttpRequest request;
    request.url = uploadUrl();
    request.timeout = std::chrono::seconds(10);
    request.headers.set("Content-Type", "multipart/form-data; boundary=" + boundary);
    request.body = "\r\n--" + boundary +
                   "\r\nContent-Disposition: form-data; name=\"resources\"; filename=\"resources\"\r\n"
                   "Content-Type: application/octet-stream\r\n\r\n" +
                   package + "\r\n--" + boundary + "--\r\n";
    return request;
}

HttpOutcome runAndWait(HttpRequest request) {
    HttpOutcome outcome;
    std::binary_semaphore finished(0);
    VNSDKConnection::start(std::move(request), [&](HttpOutcome result) {
        outcome = std::move(result);
        finished.release();
    });
    finished.acquire();
    return outcome;
}

bool accepted(const QByteArray& answer) {
    return answer.contains(R"(success":"success)") ||
           QJsonDocument::fromJson(answer).object().value(QStringLiteral("success")) ==
               QStringLiteral("success");
}

qint64 now() {
    return QDateTime::currentMSecsSinceEpoch();
}

} // namespace

VNRestSendService& VNRestSendService::shareInstance() {
    static VNRestSendService service;
    return service;
}

void VNRestSendService::configBasicParamWithVNConfiguration(const VNRestConfiguration& configuration) {
    if (configuration.appkey.isEmpty())
        return;
    const std::lock_guard lock(m_mutex);
    m_configuration = configuration;
    const QScreen* screen = QGuiApplication::primaryScreen();
    const QSize size = screen ? screen->availableGeometry().size() : QSize(0, 0);
    m_device = {
        .hardwareAddress = platform::hardwareAddress(),
        .system = platform::systemName(),
        .systemVersion = QSysInfo::productVersion(),
        .model = QSysInfo::currentCpuArchitecture(),
        .resolution = u"%1*%2"_qs.arg(size.width()).arg(size.height()),
        .language = QLocale().uiLanguages().value(0),
        .zkdid = LQEnvironment::environment().zkdid(),
    };
}

bool VNRestSendService::sendLogSync(const telemetry::Event& event) {
    const std::lock_guard lock(m_mutex);
    if (m_configuration.appkey.isEmpty()) {
        LQLog(QStringLiteral("Telemetry"), QStringLiteral(">>>>>>> please init >>>>>>>>> "), LQLogError);
        return false;
    }
    const auto package =
        telemetry::package(sessionText(), telemetry::traceLine(event, now()), telemetryDictionary());
    return package && accepted(runAndWait(uploadRequest(*package)).body);
}

void VNRestSendService::sendLogAsync(const telemetry::Event& event) {
    platform::runInBackground([this, event] {
        if (!sendLogSync(event))
            LQLog(QStringLiteral("Telemetry"), QStringLiteral(">>>>>>> send log async failure! >>>>>>> "),
                  LQLogError);
    });
}

// 29 fields, each followed by "||". Some are fixed texts that the service has
// always been sent, whatever the machine.
QString VNRestSendService::sessionText() const {
    static const qint64 sessionStart = now();
    const QString device = telemetryDeviceIdentifier(m_device.hardwareAddress);
    const QString none;
    const QStringList fields = {
        QStringLiteral("5.0.1"),
        device,
        none,
        m_device.system,
        m_device.model,
        device,
        m_device.model,
        m_device.resolution,
        none,
        QStringLiteral("WiFi"),
        QStringLiteral("Unknown"),
        m_configuration.channel,
        m_configuration.appkey,
        m_configuration.appVersion,
        none,
        m_configuration.usernick,
        none,
        none,
        m_device.language,
        QStringLiteral("iPhone OS"),
        m_device.systemVersion,
        QStringLiteral("iOS"),
        QStringLiteral("Rest1.0.0"),
        QString::number(sessionStart),
        m_device.zkdid,
        none,
        none,
        none,
        none,
    };
    QString text;
    for (const QString& field : fields)
        text += (field.isEmpty() ? QStringLiteral("-") : field) + QStringLiteral("||");
    return text;
}

QString telemetryDeviceIdentifier(const QString& hardwareAddress) {
    if (!hardwareAddress.isEmpty())
        return QString::fromLatin1(
            QCryptographicHash::hash(hardwareAddress.toLatin1(), QCryptographicHash::Sha1).toHex());
    QByteArray random(16, Qt::Uninitialized);
    QRandomGenerator::system()->generate(random.begin(), random.end());
    return QString::fromLatin1(random.toBase64());
}
