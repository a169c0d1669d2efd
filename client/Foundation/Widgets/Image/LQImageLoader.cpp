#include "LQImageLoader.h"

#include "Base/Utils/LQURLUtils.h"
#include "LQImageUtils.h"
#include "PictureCache.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"
#include "platform/SerialQueue.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QImageReader>
#include <QNetworkReply>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 diskBytes = 256 * 1024 * 1024;
// In kilobytes. A cover at 2x takes 25 to 640 kB: some hundred of them are on
// the way through a long list and back.
constexpr int memoryKilobytes = 64 * 1024;

constexpr qint64 mostBytes = 32 * 1024 * 1024;

} // namespace

QImage LQImageLoader::decoded(QByteArray bytes, int place) {
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    // A drawing may name files of this machine, which Qt would open: also those that never end.
    if (reader.format().startsWith("svg"))
        return {};
    const QSize size = reader.size();
    if (size.width() > mostSide || size.height() > mostSide)
        reader.setScaledSize(size.scaled(mostSide, mostSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
    reader.setAutoTransform(true); // upright, as pages show it
    QImage image = reader.read();
    if (image.isNull())
        return image;
    image.convertTo(QImage::Format_ARGB32_Premultiplied);
    // Drawn much smaller than it is, a picture loses fine lines: Qt looks at four pixels for each. Not by
    // the reader, which puts a smaller PNG back into its palette and darkens it on transparent ground.
    const QSize needed = image.size().scaled(place, place, Qt::KeepAspectRatioByExpanding);
    return needed.width() < image.width()
               ? image.scaled(needed, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
               : image;
}

QUrl LQImageLoader::addressFor(const QString& picture, QSizeF place) {
    const double scale = LQImageUtils::screenScale();
    QUrl url = LQURLUtils::URLWithUnicodeString(LQURLUtils::stringByClipUrl(picture, place, scale));
    if (url.isLocalFile())
        url.setFragment(QString::number(std::ceil(std::max(place.width(), place.height()) * scale)));
    return url;
}

LQImageLoader& LQImageLoader::sharedInstance() {
    static auto* const loader = new LQImageLoader; // goes with the application object
    return *loader;
}

LQImageLoader::LQImageLoader() : QObject(qApp), memory_(memoryKilobytes) {
    auto* const disk = new PictureCache(&network_);
    disk->setCacheDirectory(platform::paths::clientApplicationSupport() + u"/ImageCache"_s);
    disk->setMaximumCacheSize(diskBytes);
    network_.setCache(disk);
}

QImage LQImageLoader::cachedImage(const QUrl& url) const {
    const QImage* known = memory_.object(url);
    return known ? *known : QImage();
}

void LQImageLoader::load(QObject* owner, const QUrl& url, Completion completion) {
    cancel(owner);
    connect(owner, &QObject::destroyed, this, &LQImageLoader::cancel, Qt::UniqueConnection);
    owners_[owner] = url;
    Download& download = downloads_[url];
    download.waiters.append({owner, std::move(completion)});
    if (download.waiters.size() > 1)
        return;
    if (const QImage known = cachedImage(url); !known.isNull())
        platform::runOnMainThread([this, url, known] { finish(url, known); });
    else
        start(url);
}

void LQImageLoader::start(const QUrl& url) {
    QNetworkRequest request(url);
    request.setTransferTimeout(int(mostSilence.count()));
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::PreferCache);
    QNetworkReply* const reply = network_.get(request);
    downloads_[url].reply = reply;
    downloads_[url].addresses = {url};
    // Or Qt would collect a fast answer without an end before it tells of the first byte.
    reply->setReadBufferSize(2 * mostBytes);
    connect(reply, &QNetworkReply::readyRead, this, [reply] {
        if (reply->bytesAvailable() > mostBytes)
            reply->abort();
    });
    connect(reply, &QNetworkReply::redirected, this, [this, reply, url](const QUrl& next) {
        const auto download = downloads_.find(url);
        if (download != downloads_.end() && download->reply == reply)
            download->addresses << next;
    });
    connect(reply, &QNetworkReply::finished, this, [this, reply, url] {
        reply->deleteLater();
        const auto download = downloads_.find(url);
        if (download == downloads_.end() || download->reply != reply)
            return;
        download->reply = nullptr;
        if (reply->error() == QNetworkReply::NoError)
            decode(url, reply->readAll());
        else
            finish(url, {});
    });
}

void LQImageLoader::decode(const QUrl& url, const QByteArray& bytes) {
    const int place = url.isLocalFile() && url.hasFragment() ? url.fragment().toInt() : mostSide;
    platform::runInBackground([=, this] {
        platform::runOnMainThread([=, this, image = decoded(bytes, place)] { finish(url, image); });
    });
}

void LQImageLoader::finish(const QUrl& url, const QImage& image) {
    if (!image.isNull())
        memory_.insert(url, new QImage(image), int(image.sizeInBytes() / 1024) + 1);
    const Download download = downloads_.take(url);
    // A network's sign-in page, say, and the redirections to it: the picture may come next time.
    if (image.isNull())
        for (const QUrl& address : download.addresses)
            network_.cache()->remove(address);
    for (const Waiter& waiter : download.waiters) {
        // A completion may cancel or replace the load of a later owner.
        if (owners_.value(waiter.owner) != url)
            continue;
        owners_.remove(waiter.owner);
        waiter.completion(image);
    }
}

void LQImageLoader::cancel(QObject* owner) {
    const auto known = owners_.find(owner);
    if (known == owners_.end())
        return;
    const QUrl url = known.value();
    owners_.erase(known);
    const auto download = downloads_.find(url);
    if (download == downloads_.end())
        return;
    download->waiters.removeIf([owner](const Waiter& waiter) { return waiter.owner == owner; });
    if (download->waiters.isEmpty()) {
        QNetworkReply* const reply = download->reply;
        downloads_.erase(download);
        if (reply)
            reply->abort();
    }
}
