#pragma once

#include "HttpMessage.h"

#include <QNetworkCookie>

#include <functional>
#include <memory>

class QNetworkAccessManager;
class QNetworkRequest;

// One HTTP request, run on the network thread that all connections share.
//
// `finished` is called once, on that thread, so that the answer can be read
// there without holding up the interface. After cancel() it is not called; one
// that is already running may still end.
class VNSDKConnection {
public:
    using Finished = std::function<void(HttpOutcome)>;

    static std::shared_ptr<VNSDKConnection> start(HttpRequest request, Finished finished);
    // For requests that take work to make: `make` runs on the network thread too.
    static std::shared_ptr<VNSDKConnection> start(std::function<HttpRequest()> make, Finished finished);
    // Waits for the outcome. From any thread but the main one.
    static HttpOutcome startSynchronous(HttpRequest request);
    void cancel();
    // Ends all that is under way; their callers hear of a time-out.
    static void cancelAll();

    // The cookies that go with requests to an address.
    static QList<QNetworkCookie> cookies(const QUrl& url);

private:
    struct State;
    static void ask(QNetworkAccessManager& manager, const std::shared_ptr<State>& state,
                    const HttpRequest& content, const QNetworkRequest& request);
    explicit VNSDKConnection(std::shared_ptr<State> state);
    std::shared_ptr<State> state_;
};
