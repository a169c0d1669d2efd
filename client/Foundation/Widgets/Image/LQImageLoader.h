#pragma once

#include <QAbstractNetworkCache>
#include <QCache>
#include <QHash>
#include <QImage>
#include <QNetworkAccessManager>
#include <QUrl>
#include <functional>

class QNetworkReply;

// Fetches pictures by URL, with a memory and a disk cache. Owners that ask for
// the same picture share one download. Main thread only; pictures are decoded
// off it.
class LQImageLoader : public QObject {
    Q_OBJECT
public:
    using Completion = std::function<void(const QImage&)>;

    static LQImageLoader& sharedInstance();

    // In pixels. The largest place has 864 at 2x; bought music comes with 3000 and more.
    static constexpr int mostSide = 1024;
    // No larger than that, nor than fills a square of `place` pixels, whatever the bytes hold; null
    // when it is no picture. Any thread.
    static QImage decoded(QByteArray bytes, int place = mostSide);

    // What to load for a place of that size, in points: the service sends its pictures in it, and a
    // file's is read in it, for which the address ends with "#" and the pixels.
    static QUrl addressFor(const QString& picture, QSizeF place);

    // In memory already? Then there's nothing to wait for.
    QImage cachedImage(const QUrl& url) const;
    // One load for each owner: an earlier one is cancelled. The completion runs
    // later, from the event loop, with a null picture after a failure, and not at
    // all once the owner is gone or has cancelled.
    void load(QObject* owner, const QUrl& url, Completion completion);
    void cancel(QObject* owner);
    // Pictures in memory stay.
    void clearDiskCache() { network_.cache()->clear(); }

    // A server that says nothing for so long has failed.
    std::chrono::milliseconds mostSilence = std::chrono::seconds(15);

private:
    LQImageLoader();

    struct Waiter {
        QObject* owner;
        Completion completion;
    };
    struct Download {
        QNetworkReply* reply = nullptr;
        QList<QUrl> addresses; // its own, and each that it was redirected to
        QList<Waiter> waiters;
    };
    void start(const QUrl& url);
    void decode(const QUrl& url, const QByteArray& bytes);
    void finish(const QUrl& url, const QImage& image);

    QNetworkAccessManager network_;
    QHash<QUrl, Download> downloads_;
    QHash<QObject*, QUrl> owners_;
    mutable QCache<QUrl, QImage> memory_;
};
