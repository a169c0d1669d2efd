#pragma once

#include "PlinthResource.h"

#include <QCache>

#include <memory>
#include <mutex>

// Lists of installed packages, so that a signature is checked once and not for
// every file. Any thread.
class PlinthResourceCache {
public:
    explicit PlinthResourceCache(const PackageSignature& signature) : signature_(signature) {}

    // Of the package that lies in the folder.
    std::shared_ptr<const PlinthResource> getResource(const QString& folder, const QString& appName,
                                                      quint64 seq);
    void removeCache(const QString& appName); // after an installation

private:
    struct Entry {
        QString folder;
        quint64 seq;
        std::shared_ptr<const PlinthResource> resource;
    };
    const PackageSignature& signature_;
    std::mutex mutex_;
    QCache<QString, Entry> entries_{1000}; // files in all lists together: about 200 KB
};
