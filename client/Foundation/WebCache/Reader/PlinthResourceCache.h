#pragma once

#include "PlinthResource.h"

#include <QCache>

#include <memory>
#include <mutex>

// Lists of installed packages, so that a signature is checked once and not for
// every file. Any thread.
class PlinthResourceCache {
public:
    explicit PlinthResourceCache(const PackageSignature& signature); // tells how large the last run's was

    // Of the package that lies in the folder. `loadTime` (ms) grows when it wasn't here.
    std::shared_ptr<const PlinthResource> getResource(const QString& folder, const QString& appName,
                                                      quint64 seq, double* loadTime = nullptr);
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
    qint64 maxSize_ = 0, sumSize_ = 0;     // of this run
};
