#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QStringList>

#include <functional>

// What the cache is set up with. URL prefixes end with a slash.
struct PlinthSettings {
    enum Status : quint32 {
        Serving = 1 | 2, // either bit
        ConfigUpdates = 4,
        PackageDownloads = 8,
    };
    enum Environment : quint64 { PreRelease = 0, Daily = 1, Release = 2 };

    QString rootFolder;     // all files of the cache
    QString preloadArchive; // packages shipped with the application; may be missing
    QString appKey;
    QString appVersion;
    QString locale;
    quint64 environment = Release;
    quint32 status = Serving | ConfigUpdates | PackageDownloads;

    // Documents come through the service's gateway, by the API of this name, not from
    // addresses; that needs no app key of its own.
    bool useWexoInterface = false;
    QString wexoApi;

    QString configPrefix;     // configuration documents
    QString customsPrefix;    // one small document for each optional app
    QString zipPrefix;        // packages
    QString zipPreviewPrefix; // packages under development
    // Loads parts of a combined address that no installed package serves, in their order, for
    // the whole `url`; may add to the answer's header. Another number of parts is a failure.
    // Without it such an address is the network's.
    std::function<QList<QByteArray>(const QStringList& parts, const QString& url, QJsonObject& header)>
        comboPartLoader;
    QByteArray certificate; // whose key signs packages: DER, in Base64. Without it none is accepted

    // Digits only, if it is needed. With any other key nothing is fetched; what is installed is served.
    bool isValidAppKey() const;
};
