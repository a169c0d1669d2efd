#pragma once

#include "DevelopmentService.h"

#include <QJsonObject>

#include <functional>
#include <list>

namespace service {

// A call as the gateway understood it.
struct GatewayCall {
    std::string api;
    std::string version;
    httplib::Headers headers; // as sent
    QByteArray data;          // the JSON text that was signed
    QJsonObject model;        // the API's arguments
    QJsonObject client;       // who asks
    httplib::MultipartFormDataMap files = {};
};

// What a call gets. Its HTTP status and delays are the service's faults.
struct GatewayAnswer {
    static GatewayAnswer success(const QJsonValue& data = QJsonObject());
    // `outer` stands beside the answer's inner data, as "systime" does.
    static GatewayAnswer failure(const QString& code, const QString& message, const QJsonObject& outer = {});

    QStringList results; // "CODE::message", then perhaps "SUB::submessage"
    QJsonObject data;
    std::optional<QByteArray> body = {}; // instead of an envelope
    httplib::Headers headers = {};
};

// The service's API gateway: takes GET and POST /gw/{api}/{version}, refuses what is not
// signed for this very moment, and hands the rest to the API's handler.
class Gateway {
public:
    using Handler = std::function<GatewayAnswer(const GatewayCall&)>;

    explicit Gateway(DevelopmentService& service);

    // Names in lower case. From any thread, at any time.
    void setHandler(const std::string& api, Handler handler);
    // Given to the next calls of the API, one each, before its handler is asked.
    void answerNext(const std::string& api, GatewayAnswer answer);
    // Makes the gateway's clock run ahead of the machine's.
    void setClockAhead(std::chrono::seconds ahead);

    // The last few thousand, signed or not.
    std::vector<GatewayCall> calls(const std::string& api) const;
    // Forgets the calls, the answers for next calls and the clock.
    void reset();

private:
    GatewayAnswer answer(const GatewayCall& call);
    std::optional<GatewayAnswer> refusal(const GatewayCall& call) const;

    mutable std::mutex mutex_;
    std::map<std::string, Handler> handlers_;
    std::map<std::string, std::list<GatewayAnswer>> next_;
    std::deque<GatewayCall> calls_;
    std::chrono::seconds clockAhead_{0};
};

} // namespace service
