#pragma once

#include "Base/Core/LQError.h"

#include <functional>

// The client's one entry to the service's gateway. Main thread only.
class LQHTTPManager {
public:
    using Success = std::function<void(const QVariant& data)>;
    using Failure = std::function<void(const LQError& error)>;
    using ErrorHandler = std::function<LQError(const LQError& error)>;
    using NetworkMonitor = std::function<void(bool reachable, bool wifi)>;

    static LQHTTPManager& manager();

    // Calls an API, version "1.0" unless said otherwise. One of the callbacks
    // runs once, on a later turn of the event loop; either may be missing.
    // `success` gets the answer's data, invalid when the answer has none; for
    // what `failure` gets see Call/GatewayErrors.h.
    void GET(const QString& api, const QVariantMap& parameters, Success success, Failure failure = {});
    void GET(const QString& api, const QString& version, const QVariantMap& parameters, Success success,
             Failure failure = {});

    // The signed-in user's token, which goes into every call. Empty: nobody is signed in.
    QString authToken() const { return authToken_; }
    void setAuthToken(const QString& token) { authToken_ = token; }

    // 0: daily test, 1: pre-release, anything else: online.
    void setEnvironmentType(quint64 type);

    // Every failure passes the handlers in the order of registration; each may
    // replace what the next one and the caller get.
    void addErrorHandler(ErrorHandler handler);
    LQError resolveError(LQError error) const;

    // Hears of every change of the network from now on.
    void addNetworkMonitor(NetworkMonitor monitor);

private:
    LQHTTPManager();
    QVariantMap header(const QVariantMap& parameters) const;

    QString authToken_;
    QList<ErrorHandler> errorHandlers_;
};
