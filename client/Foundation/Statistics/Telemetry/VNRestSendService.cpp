/*
 * Builds telemetry packages and posts them over HTTP, waiting for the answer.
 * configBasicParamWithVNConfiguration() has to come first: it stores the sender and the machine's
 * description, and without an app key package() yields nothing to send. sendLogSync() wraps the
 * package in a multipart form, posts it and reads from the answer whether it was taken; sendLog()
 * and sendLogAsync() go through it. sending_ lets one such call run at a time, while mutex_ guards
 * the stored data and isn't held during the request.
 */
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

using namespace Qt::StringLiterals;

namespace {

QUrl uploadUrl() {
    // A development service, when one is set, takes the place of the usual host; the path and
    // query below are the same for both.
    QUrl url = LQServiceSettings::developmentService();
    if (url.isEmpty())
        url = QUrl(u"https://"_s + LQServiceSettings::telemetryHost);
    url.setPath(u"/rest/ur"_s);
    // The uploader's own identity, the same for every event and user.
    url.setQuery(u"ak=73960814&av=1.0&c=Statistic%40mirrak.1.0.6&v=1.0"
                 "&s=00000000000000000000000000000000&d=AAAAAAAAAAAAAAAAAAAAAA%3D%3D"
                 "&sv=2.0.5_m3&p=iPhone%20OS&t=2842537911&u=&type=rest"_s);
    return url;
}

HttpRequest uploadRequest(const QUrl& url, const QByteArray& package) {
    // The boundary has dashes of its own, so the delimiter in the body reads
    // "----iphone_BOUNDARY--" and the closing one "----iphone_BOUNDARY----".
    const QByteArray boundary = "--iphone_BOUNDARY--";
    HttpRequest request;
    request.url = url;
    request.timeout = std::chrono::seconds(10);
    request.headers.set("Content-Type", "multipart/form-data; boundary=" + boundary);
    request.body = "\r\n--" + boundary +
                   "\r\nContent-Disposition: form-data; name=\"resources\"; filename=\"resources\"\r\n"
                   "Content-Type: application/octet-stream\r\n\r\n" +
                   package + "\r\n--" + boundary + "--\r\n";
    return request;
}

// The plain search also finds the pair deeper in the answer or in text that isn't valid JSON;
// parsing covers other spacing, as in {"success": "success"}. An empty body fails both.
bool accepted(const QByteArray& answer) {
    return answer.contains(R"(success":"success)") ||
           QJsonDocument::fromJson(answer).object().value(u"success"_s) == u"success"_s;
}

qint64 now() {
    return QDateTime::currentMSecsSinceEpoch();
}

} // namespace

VNRestSendService& VNRestSendService::shareInstance() {
    static VNRestSendService service;
    return service;
}

bool VNRestSendService::configBasicParamWithVNConfiguration(const VNRestConfiguration& configuration) {
    if (configuration.appkey.isEmpty())
        return false;
    const std::lock_guard lock(mutex_);
    configuration_ = configuration;
    const QScreen* screen = QGuiApplication::primaryScreen();
    // Without a screen the resolution is sent as "0*0".
    const QSize size = screen ? screen->availableGeometry().size() : QSize(0, 0);
    device_ = {
        .hardwareAddress = platform::hardwareAddress(),
        .system = platform::systemName(),
        .systemVersion = QSysInfo::productVersion(),
        .model = QSysInfo::currentCpuArchitecture(),
        .resolution = u"%1*%2"_s.arg(size.width()).arg(size.height()),
        .language = QLocale().uiLanguages().value(0),
        .zkdid = LQEnvironment::environment().zkdid(),
    };
    return true;
}

bool VNRestSendService::sendLogSync(const telemetry::Event& event) {
    // Taken before mutex_, which package() locks and releases again, so the configuration can
    // still be read or changed while a request waits for its answer. A caller may also wait here
    // for the events ahead of it.
    const std::lock_guard lock(sending_);
    // The variable hides the method of the same name even within its own initialiser, hence
    // this->.
    const auto package = this->package(event);
    return package && accepted(VNSDKConnection::startSynchronous(uploadRequest(uploadUrl(), *package)).body);
}

bool VNRestSendService::sendLog(const QString& arg1, const QVariantMap& properties) {
    // The null page becomes "ZK" in the trace line.
    return sendLogSync({.page = {}, .id = 19999, .arg1 = arg1, .properties = properties});
}

QByteArray VNRestSendService::sendLogWithUrl(const QUrl& url, const telemetry::Event& event) {
    // An empty address sends nothing. The caller gets an empty body then, as it does when no
    // package could be built.
    const auto package = url.isEmpty() ? std::nullopt : this->package(event);
    return package ? VNSDKConnection::startSynchronous(uploadRequest(url, *package)).body : QByteArray();
}

std::optional<QByteArray> VNRestSendService::package(const telemetry::Event& event) const {
    // Held until the package is finished, since sessionText() reads the configuration and the
    // device without locking. It mustn't lock mutex_ itself: a std::mutex can't be locked twice by
    // one thread.
    const std::lock_guard lock(mutex_);
    if (configuration_.appkey.isEmpty()) {
        LQLog(u"Telemetry"_s, u">>>>>>> please init >>>>>>>>> "_s, LQLogError);
        return std::nullopt;
    }
    return telemetry::package(sessionText(), telemetry::traceLine(event, now()), telemetryDictionary());
}

std::optional<VNRestConfiguration> VNRestSendService::obtainConfiguration() const {
    const std::lock_guard lock(mutex_);
    return configuration_.appkey.isEmpty() ? std::nullopt : std::optional(configuration_);
}

void VNRestSendService::sendLogAsync(const telemetry::Event& event) {
    // The event is copied, because the caller's may be gone when the job runs.
    platform::runInBackground([this, event] {
        if (!sendLogSync(event))
            LQLog(u"Telemetry"_s, u">>>>>>> send log async failure! >>>>>>> "_s, LQLogError);
    });
}

// 29 fields, each followed by "||". Some are fixed texts that the service has
// always been sent, whatever the machine.
QString VNRestSendService::sessionText() const {
    // Set when the first package is built and the same for the rest of the run.
    static const qint64 sessionStart = now();
    // Asked for once, so that both device fields agree even when the identifier is random.
    const QString device = telemetryDeviceIdentifier(device_.hardwareAddress);
    const QString none;
    const QStringList fields = {
        u"5.0.1"_s,
        device,
        none,
        device_.system,
        device_.model,
        device,
        device_.model,
        device_.resolution,
        none,
        u"WiFi"_s,
        u"Unknown"_s,
        configuration_.channel,
        configuration_.appkey,
        configuration_.appVersion.isNull() ? QCoreApplication::applicationVersion()
                                           : configuration_.appVersion,
        none,
        configuration_.usernick,
        none,
        none,
        device_.language,
        u"iPhone OS"_s,
        device_.systemVersion,
        u"iOS"_s,
        u"Rest1.0.0"_s,
        QString::number(sessionStart),
        device_.zkdid,
        none,
        none,
        none,
        none,
    };
    QString text;
    // The order of the list is the format: the service gets no field names, so an empty field
    // still needs its "-" to keep the later ones in place.
    for (const QString& field : fields)
        text += (field.isEmpty() ? u"-"_s : field) + u"||"_s;
    return text;
}

QByteArray postTelemetryForm(const QUrl& url, const QMap<QString, QString>& fields) {
    QByteArrayList pairs;
    // Fields go out in the order of their keys: b = "x y" and a = "1" give "a=1&b=x%20y". Only
    // values are encoded, so a key must not hold characters such as "&" or "=".
    for (auto field = fields.cbegin(); field != fields.cend(); ++field)
        pairs.append(field.key().toUtf8() + '=' + QUrl::toPercentEncoding(*field));
    HttpRequest request;
    request.url = url;
    request.timeout = std::chrono::seconds(10);
    request.headers.set("Content-Type", "application/x-www-form-urlencoded");
    request.body = pairs.join('&');
    return VNSDKConnection::startSynchronous(request).body;
}

QString telemetryDeviceIdentifier(const QString& hardwareAddress) {
    // A known address gives the 40 hex digits of its SHA-1, the same at every call. The random
    // form is 16 bytes in Base64, 24 characters, so a caller that needs one value twice has to
    // keep it.
    if (!hardwareAddress.isEmpty())
        return QString::fromLatin1(
            QCryptographicHash::hash(hardwareAddress.toLatin1(), QCryptographicHash::Sha1).toHex());
    QByteArray random(16, Qt::Uninitialized);
    QRandomGenerator::system()->generate(random.begin(), random.end());
    return QString::fromLatin1(random.toBase64());
}
