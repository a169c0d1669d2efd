#pragma once

#include "Gateway/Signing/SigningSecrets.h"
#include "Gateway/Transport/HttpMessage.h"

struct WexoExtRequest;
class VNSDKAccountInfo;
class VNSDKConfiguration;
class VNSDKUnitManager;

// How a call looks on the wire: URL, headers and signature. Nothing is sent here.
namespace gatewaywire {

// The moment and circumstances of one sending.
struct Sending {
    double now;          // seconds since 1970 by the local clock
    QByteArray traceId;  // see traceId()
    bool resent = false; // the gateway refused this call once before
};

// What goes with a call, in plain text.
struct Draft {
    QUrl gateway;
    HttpHeaders headers;
    double gatewayTime;
    QList<std::pair<QString, QString>> query;
};

// On the main thread, where these objects live.
Draft draft(const WexoExtRequest& request, const Sending& sending, const VNSDKConfiguration& configuration,
            const VNSDKAccountInfo& account, const VNSDKUnitManager& units);
// On any thread: writes the arguments, signs and encodes.
HttpRequest seal(const WexoExtRequest& request, const Draft& draft,
                 const SigningSecrets& secrets = SigningSecrets::builtIn());

// The whole address of a call; `data` is the JSON text of its arguments, null when
// they are in its body.
QUrl url(const QUrl& gateway, const WexoExtRequest& request, const QList<std::pair<QString, QString>>& query,
         const QByteArray& data);

// Tells one sending from all others, here and in the gateway's logs.
QByteArray traceId(const QString& device, double now, int sequence, qint64 process);
// The next of the numbers 0 to 9999, round and round. Main thread only.
int nextSequence();

} // namespace gatewaywire
