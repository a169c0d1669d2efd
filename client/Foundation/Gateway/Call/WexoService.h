#pragma once

#include "Gateway/Login/LoginAdapter.h"
#include "WexoExtRequest.h"
#include "WexoExtResponse.h"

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
    // event loop, unless the request is cancelled before.
    void send(const std::shared_ptr<WexoExtRequest>& request);
    // Sends and waits for the answer, in place of the request's callbacks. From any
    // thread but the main one, where it fails at once.
    WexoExtResponse sync_call(const std::shared_ptr<WexoExtRequest>& request);

private:
    using Clock = std::chrono::steady_clock;
    enum class Remedy { None, SendAgain, SignIn };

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
    QVariantMap expiredSession_;   // what the login module is told of it
};
