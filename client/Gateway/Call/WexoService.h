#pragma once

#include "Call/WexoExtRequest.h"
#include "Call/WexoExtResponse.h"

class VNSDKAccountInfo;
class VNSDKConfiguration;
class VNSDKUnitManager;

// Sends calls to the gateway and mends those that it refuses for a reason that
// can be mended: a call that is too old by the gateway's clock, or whose session
// has expired, is signed anew and sent again, once. Main thread only.
class WexoService {
public:
    static WexoService& getInstance();
    WexoService(VNSDKConfiguration& configuration, VNSDKAccountInfo& account, VNSDKUnitManager& units);

    // Exactly one of the request's callbacks runs, on a later turn of the main
    // event loop, unless the request is cancelled before.
    void send(const std::shared_ptr<WexoExtRequest>& request);

private:
    void handle(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response);
    bool mend(const WexoExtRequest& request, const WexoExtResponse& response);

    VNSDKConfiguration& m_configuration;
    VNSDKAccountInfo& m_account;
    VNSDKUnitManager& m_units;
};
