#include "Gateway.h"

#include "GatewaySignature.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>

namespace service {
namespace {

constexpr size_t remembered = 10'000; // calls
constexpr qint64 tolerance = 300;     // seconds that a call may be old or early

// Header values travel percent-encoded.
QByteArray header(const GatewayCall& call, const std::string& name) {
    const auto found = call.headers.find(name);
    return found == call.headers.end()
               ? QByteArray()
               : QByteArray::fromPercentEncoding(QByteArray::fromStdString(found->second));
}

QByteArray signText(const GatewayCall& call) {
    const auto place = header(call, "x-location").split(',');
    const auto dataDigest = QCryptographicHash::hash(call.data, QCryptographicHash::Md5).toHex();
    QByteArrayList fields = {header(call, "x-zkdid"),
                             header(call, "x-uid"),
                             header(call, "x-reqbiz-ext"),
                             header(call, "x-appkey"),
                             dataDigest,
                             header(call, "x-t"),
                             QByteArray::fromStdString(call.api),
                             QByteArray::fromStdString(call.version),
                             header(call, "x-sid"),
                             header(call, "x-chtag"),
                             header(call, "x-devid"),
                             place.value(1),
                             place.size() == 2 ? place[0] : QByteArray()};
    if (header(call, "x-exttype") == "open_api")
        fields.append(header(call, "x-extdata"));
    fields.append(header(call, "x-features"));
    return fields.join('&');
}

QJsonObject object(const QByteArray& json) {
    return QJsonDocument::fromJson(json).object();
}

// The library by itself refuses forms of more than 8 KiB.
httplib::Request withForm(httplib::Request request, const httplib::ContentReader& content) {
    std::string* part = nullptr;
    const auto append = [&part](const char* data, size_t size) {
        part->append(data, size);
        return true;
    };
    if (request.is_multipart_form_data()) {
        content(
            [&](const httplib::MultipartFormData& file) {
                part = &request.files.emplace(file.name, file)->second.content;
                return true;
            },
            append);
        return request;
    }
    part = &request.body;
    content(append);
    for (const QByteArray& field : QByteArray::fromStdString(request.body).split('&')) {
        const qsizetype end = field.indexOf('=');
        request.params.emplace(field.left(end).toStdString(),
                               QByteArray::fromPercentEncoding(field.mid(end + 1)).toStdString());
    }
    return request;
}

GatewayCall read(const httplib::Request& request) {
    GatewayCall call{request.matches[1],
                     request.matches[2],
                     request.headers,
                     QByteArray::fromStdString(request.has_param("data")
                                                   ? request.get_param_value("data")
                                                   : request.get_file_value("data").content),
                     {},
                     {},
                     request.files};
    const QJsonObject content = object(object(call.data)["requestStr"].toString().toUtf8());
    call.model = content["model"].toObject();
    call.client = content["header"].toObject();
    return call;
}

QByteArray envelope(const GatewayCall& call, const GatewayAnswer& answer) {
    const QJsonObject object{{"api", QString::fromStdString(call.api)},
                             {"v", QString::fromStdString(call.version)},
                             {"ret", QJsonArray::fromStringList(answer.results)},
                             {"data", answer.data}};
    return QJsonDocument(object).toJson(QJsonDocument::Compact);
}

} // namespace

GatewayAnswer GatewayAnswer::success(const QJsonValue& data) {
    return {{"SUCCESS::调用成功"}, {{"data", data}}};
}

GatewayAnswer GatewayAnswer::failure(const QString& code, const QString& message, const QJsonObject& outer) {
    return {{code + "::" + message}, outer};
}

Gateway::Gateway(DevelopmentService& service) {
    const auto handle = [this, &service](const httplib::Request& request, httplib::Response& response) {
        const GatewayCall call = read(request);
        const GatewayAnswer given = answer(call);
        for (const auto& [name, value] : given.headers)
            response.set_header(name.c_str(), value);
        service.send(request, response, given.body.value_or(envelope(call, given)).toStdString(),
                     "application/json;charset=UTF-8");
    };
    service.server().Get("/gw/([^/]+)/([^/]+)", handle);
    service.server().Post(
        "/gw/([^/]+)/([^/]+)",
        [handle](const httplib::Request& request, httplib::Response& response,
                 const httplib::ContentReader& content) { handle(withForm(request, content), response); });
}

void Gateway::setHandler(const std::string& api, Handler handler) {
    const std::lock_guard lock(mutex_);
    handlers_[api] = std::move(handler);
}

void Gateway::answerNext(const std::string& api, GatewayAnswer answer) {
    const std::lock_guard lock(mutex_);
    next_[api].push_back(std::move(answer));
}

void Gateway::setClockAhead(std::chrono::seconds ahead) {
    const std::lock_guard lock(mutex_);
    clockAhead_ = ahead;
}

std::vector<GatewayCall> Gateway::calls(const std::string& api) const {
    const std::lock_guard lock(mutex_);
    std::vector<GatewayCall> found;
    std::copy_if(calls_.begin(), calls_.end(), std::back_inserter(found),
                 [&](const GatewayCall& call) { return call.api == api; });
    return found;
}

void Gateway::reset() {
    const std::lock_guard lock(mutex_);
    calls_.clear();
    next_.clear();
    clockAhead_ = {};
}

GatewayAnswer Gateway::answer(const GatewayCall& call) {
    Handler handler;
    {
        const std::lock_guard lock(mutex_);
        calls_.push_back(call);
        if (calls_.size() > remembered)
            calls_.pop_front();
        if (const auto refused = refusal(call))
            return *refused;
        if (auto& next = next_[call.api]; !next.empty()) {
            const GatewayAnswer given = next.front();
            next.pop_front();
            return given;
        }
        if (const auto found = handlers_.find(call.api); found != handlers_.end())
            handler = found->second;
    }
    return handler ? handler(call) : GatewayAnswer::failure("FAIL_SYS_API_NOT_FOUNDED", "请求API不存在");
}

std::optional<GatewayAnswer> Gateway::refusal(const GatewayCall& call) const {
    if (header(call, "x-pv") != "5.1")
        return GatewayAnswer::failure("FAIL_SYS_INVALID_PROTOCOLVERSION", "协议版本错误");
    if (header(call, "x-appkey") != "20000001")
        return GatewayAnswer::failure("FAIL_SYS_UNKNOWN_APP", "未知应用");
    if (header(call, "x-sign") != gatewaySignature(signText(call)))
        return GatewayAnswer::failure("FAIL_SYS_ILEGEL_SIGN", "非法签名");
    const qint64 now = QDateTime::currentSecsSinceEpoch() + clockAhead_.count();
    if (std::abs(header(call, "x-t").toLongLong() - now) > tolerance)
        return GatewayAnswer::failure("FAIL_SYS_REQUEST_EXPIRED", "请求过期",
                                      {{"systime", QString::number(now)}});
    return std::nullopt;
}

} // namespace service
