#pragma once

#include "Transport/VNSDKConnection.h"

#include <QVariantMap>

struct WexoExtResponse;

// One call of a gateway API. Filled by its creator, then handed to WexoService,
// which keeps it until its outcome has been delivered.
struct WexoExtRequest {
    using Callback = std::function<void(const WexoExtResponse&)>;

    WexoExtRequest(const QString& api, const QString& version)
        : apiName(api.toLower()), apiVersion(version.toLower()) {}

    // After this neither callback runs, even if an answer is on its way.
    void cancel();

    const QString apiName;
    const QString apiVersion;
    QList<std::pair<QString, QString>> queryParameters;
    QVariantMap parameters; // the API's own arguments
    std::chrono::milliseconds timeout{30'000};
    Callback succeeded;
    Callback failed;

private:
    friend class WexoService;
    bool m_resent = false;
    bool m_cancelled = false;
    std::shared_ptr<VNSDKConnection> m_connection;
};
