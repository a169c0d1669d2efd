#pragma once

#include "Gateway/Transport/HttpMessage.h"
#include "platform/UserDefaults.h"

#include <QHash>
#include <QSet>

// Some APIs are served by units, copies of the service that a user is assigned
// to. The gateway announces the list of those APIs and the user's unit in
// headers of its answers; both are kept in the user defaults. Main thread only.
class VNSDKUnitManager {
public:
    struct Route {
        QUrl gateway;
        QString apiListVersion;
    };

    static VNSDKUnitManager& shareInstance();
    explicit VNSDKUnitManager(platform::UserDefaults& defaults);

    // Where a call goes instead of `gateway`, if its API and user have a unit.
    std::optional<Route> route(const QString& api, const QString& version, const QString& userId,
                               const QUrl& gateway) const;
    // The host prefix of the user's unit; empty without one.
    QString prefix(const QString& userId) const;

    // Takes what the headers of an answer announce; a new list of APIs is fetched.
    void handleAnswer(const HttpHeaders& headers, const QString& userId);
    // Replaces the list of unit APIs: {"version", "apilist": [{"api", "v"}]}.
    void setApiList(const QVariantMap& list);

private:
    void fetchApiList(const QString& url, const QString& version);
    void setUnit(const QString& userId, bool inUnit, const QString& prefix);

    platform::UserDefaults& defaults_;
    QVariantMap units_; // by user id, as stored
    QString apiListVersion_;
    QSet<QString> apis_; // "api_version" in lower case
    bool fetching_ = false;
};
