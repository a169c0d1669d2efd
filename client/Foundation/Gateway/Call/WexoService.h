#pragma once

#include "Gateway/Login/LoginAdapter.h"
#include "WexoExtRequest.h"
#include "WexoExtResponse.h"

#include <QHash>

#include <stop_token>

class VNSDKAccountInfo;
class VNSDKConfiguration;
class VNSDKUnitManager;

// Sends calls to the gateway and mends those that it refuses for a reason that
// can be mended: a call that is too old by the gateway's clock is signed anew
// and sent again, one whose session has expired as well, after the login module
// (see LoginAdapter) has signed the user in. Each call once. Main thread only.
class WexoService {
public:
    static WexoService& getInstance();
    WexoService(VNSDKConfiguration& configuration, VNSDKAccountInfo& account, VNSDKUnitManager& units,
                LoginAdapter& login);

    // Exactly one of `succeeded` and `failed` runs, on a later turn of the main
    // event loop, unless the request is cancelled before. One that is still under way
    // starts over.
    void send(const std::shared_ptr<WexoExtRequest>& request);
    // Sends and waits for the answer, in place of the request's callbacks. From any
    // thread but the main one, where it fails at once. So it does when it is stopped.
    WexoExtResponse sync_call(const std::shared_ptr<WexoExtRequest>& request,
                              const std::stop_token& stop = {});

    // Ends all that is under way, and the calls that wait for their turn: a time-out for
    // their callers.
    void cancelAll();

    // Look at each call before it is signed, and at each outcome before its caller hears of
    // it, in the order in which they were added. One that answers false takes the call over;
    // a thread that waits for it goes on all the same.
    using BeforeFilter = std::function<bool(const std::shared_ptr<WexoExtRequest>&)>;
    using AfterFilter = std::function<bool(const std::shared_ptr<WexoExtRequest>&, const WexoExtResponse&)>;
    void addBeforeFilter(BeforeFilter filter) { beforeFilters_.append(std::move(filter)); }
    void addAfterFilter(AfterFilter filter) { afterFilters_.append(std::move(filter)); }

    // Decide on failures with a code, or with an HTTP status, which counts first, in place of
    // the service's own ways. Give back the handler that was there.
    enum class Remedy { None, SendAgain, SignIn };
    using ErrorHandler = std::function<Remedy(const WexoExtResponse&)>;
    ErrorHandler registerHandler(const QString& code, ErrorHandler handler);
    ErrorHandler registerHttpHandler(int status, ErrorHandler handler);

    // Shows the page on which users prove that they are none of too many calls: the gateway
    // names it when it refuses one with status 419. Gives back the one that was there.
    using FloodProtectionDelegate = std::function<void(const QUrl& page)>;
    FloodProtectionDelegate installFloodProtectionDelegate(FloodProtectionDelegate delegate) {
        return std::exchange(floodProtectionDelegate_, std::move(delegate));
    }

    // For the login module, after each sign-in and sign-out: calls say who makes them.
    void userChanged();

private:
    using Clock = std::chrono::steady_clock;

    // When its turn comes.
    void transmit(const std::shared_ptr<WexoExtRequest>& request);
    void start(const std::shared_ptr<WexoExtRequest>& request, std::chrono::milliseconds patience);
    // The request goes out, or fails, when the sign-in has ended.
    LoginAdapter::Attempt signIn(const std::shared_ptr<WexoExtRequest>& request);
    void handle(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response);
    void deliver(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response);
    Remedy remedy(const WexoExtRequest& request, const WexoExtResponse& response);

    VNSDKConfiguration& configuration_;
    VNSDKAccountInfo& account_;
    VNSDKUnitManager& units_;
    LoginAdapter& login_;
    CallQueue queue_;
    Clock::time_point lastAnswer_; // to any call
    int ended_ = 0;                // how often all calls were
    QList<BeforeFilter> beforeFilters_;
    QList<AfterFilter> afterFilters_;
    QHash<QString, ErrorHandler> codeHandlers_;
    QHash<int, ErrorHandler> statusHandlers_;
    FloodProtectionDelegate floodProtectionDelegate_;
    QVariantMap expiredSession_; // what the login module is told of it
};
