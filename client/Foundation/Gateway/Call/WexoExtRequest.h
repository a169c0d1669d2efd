#pragma once

#include "CallQueue.h"
#include "Gateway/Transport/MultipartForm.h"
#include "Gateway/Transport/VNSDKConnection.h"

#include <QVariantMap>

struct WexoExtResponse;

// One call of a gateway API. Filled by its creator, then handed to WexoService,
// which keeps it until its outcome has been delivered.
struct WexoExtRequest {
    using Callback = std::function<void(const WexoExtResponse&)>;

    WexoExtRequest(const QString& api, const QString& version)
        : apiName(api.toLower()), apiVersion(version.toLower()) {}

    // After this no callback runs, even if an answer is on its way; what the
    // callbacks hold is let go at once. With new callbacks it can be sent again.
    void cancel();

    const QString apiName;
    const QString apiVersion;
    QList<std::pair<QString, QString>> queryParameters;
    QVariantMap parameters;   // the API's own arguments
    QVariantMap priorityData; // goes with the arguments, if there are any
    HttpHeaders headers;      // also in place of the protocol's, such as x-pv

    bool post = false;     // the arguments go in the body even if the address has room for them
    MultipartForm uploads; // files to send along
    std::chrono::milliseconds timeout{30'000};

    bool needsSession = false; // without one the user is signed in first
    // By which option the login module signs the user in when the session is
    // missing or has expired; 0: not at all, the call fails.
    int sessionExpiredOption = 1;

    bool priority = false;
    QString userId;        // instead of the signed-in user's
    QString channelTag;    // instead of the client's
    QString customHost;    // instead of the environment's
    bool useHttps = false; // in the test environments too

    std::function<void()> started; // each time the call is sent
    std::function<void(qint64 sent, qint64 total)> uploadProgress;
    Callback succeeded;
    Callback failed;

private:
    friend class WexoService;
    void withdraw(); // what was sent before

    bool resent_ = false;
    int cancellations_ = 0; // a sending from before the last one has nothing to say
    QString sid_;           // the session that it was last sent with
    Callback waiter_;       // in place of the callbacks while a thread waits for the answer
    std::shared_ptr<VNSDKConnection> connection_;
    CallQueue::Place place_;
};
