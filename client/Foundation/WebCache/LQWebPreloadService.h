#pragma once

#include <QByteArray>
#include <QUrl>

#include <functional>
#include <memory>
#include <optional>

class Plinth;
struct PlinthSettings;

// What the rest of the client uses of the cache. Main thread only.
class LQWebPreloadService {
public:
    struct Content {
        QByteArray data;
        QByteArray type; // media type with its character set; may be empty
    };

    // Before the first page. Ends with the application.
    static void setupWithAppKey(const QString& appKey);
    // The same with configuration documents by an API of the gateway.
    static void setupWithWexo(const QString& api);
    static void setup(const PlinthSettings& settings);
    static void tearDown();

    // Which variant of the pages this user gets, by the partner site's cookie "abt".
    static void setTargetGroup(const QString& cookie);

    // Whether a package holds a file for the address. It may still turn out damaged.
    static bool isResourceInstalled(const QUrl& url);
    // At the first start: packages that came with the application are being installed,
    // and resourceContentForURL() waits for them.
    static bool isInstalling();
    // The file, on a later turn of the event loop and only while `context` lives.
    // Nothing: the address is the network's. Scripts name what they import in full, so
    // that the engine may get them by an address of its own.
    static void resourceContentForURL(const QUrl& url, QObject* context,
                                      std::function<void(const std::optional<Content>&)> completion);
};
