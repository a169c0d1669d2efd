#pragma once

#include <QDateTime>
#include <QNetworkDiskCache>

// Pictures never change under their URL. Without a date to expire at, a kept one
// would be asked for again at every start, and be missing without a network.
class PictureCache : public QNetworkDiskCache {
public:
    using QNetworkDiskCache::QNetworkDiskCache;

    QIODevice* prepare(const QNetworkCacheMetaData& picture) override {
        QNetworkCacheMetaData lasting = picture;
        lasting.setExpirationDate(QDateTime::currentDateTimeUtc().addYears(1));
        return QNetworkDiskCache::prepare(lasting);
    }
};
