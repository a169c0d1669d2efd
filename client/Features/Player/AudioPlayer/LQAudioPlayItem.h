#pragma once

#include "Base/Core/LQError.h"
#include "Song/LQLocalSong.h"
#include "Song/LQRemoteSong.h"

#include <QObject>

#include <memory>
#include <optional>

// What one play of an item was like. Times are seconds on one clock; 0: not yet.
struct LQAudioPlayerTransactionMetric {
    double startToPlayTime = 0;
    double httpHeaderReceivedTime = 0;
    double preparedTime = 0;
    double playingTime = 0;
    double cacheCompleteTime = 0;
    QString playURL;           // as it was before anyone could change it
    double playedDuration = 0; // seconds
    double duration = 0;       // seconds
    qint64 fileSize = 0;       // bytes
    quint64 blockTimes = 0;    // the sound waited for data
    qint64 downloadSpeed = 0;  // KB/s, the mean of the readings
    qint64 speedReadings = 0;
    std::optional<LQError> error;

    void addSpeed(qint64 kilobytes); // received in the last second
    void addBlock(double now);
};

// One entry of a play list. Items are equal when they name the same song,
// whatever their address and state; lists find and remove them by that.
class LQAudioPlayItem : public QObject {
    Q_OBJECT

public:
    enum PrepareType { Remote, Local }; // a song of the service; a song of local music
    enum PrepareState { NotPrepared, Preparing, PrepareFailed, Prepared };

    LQAudioPlayItem() = default;
    LQAudioPlayItem(PrepareType type, qint64 identifier) : prepareType(type), prepareId(identifier) {}

    bool isValid() const { return !url.isNull(); }
    bool isStream() const { return url.startsWith(QLatin1String("http")); }
    using Identity = std::pair<PrepareType, qint64>;
    Identity identity() const { return {prepareType, prepareId}; }
    bool isEqual(const LQAudioPlayItem& other) const { return identity() == other.identity(); }

    PrepareState prepareState() const { return prepareState_; }
    void setPrepareState(PrepareState state);

    // Takes over identity, address, length and display fields; the state stays.
    void updateWithRemoteSong(const std::shared_ptr<LQRemoteSong>& song);
    void updateWithLocalSong(const LQLocalSong& song);
    // More of the same song; where it plays from stays.
    void setDetails(const std::shared_ptr<LQRemoteSong>& song);
    // Null: nothing is known of it. A local one that was removed from local music is marked so.
    std::shared_ptr<LQSong> song() const;
    qint64 songId() const; // also of a local copy; 0 or less: the service doesn't know the song

    QString url;         // a file's path or an http address; null until there is one
    QString cachePath;   // where the engine keeps the stream; empty: nowhere
    double duration = 0; // seconds
    // songId, audioId (only local), songName, artistName, albumLogo, albumName, length (seconds)
    QVariantMap userInfo;
    PrepareType prepareType = Remote;
    qint64 prepareId = 0;                  // songId of a remote item, audioId of a local one; 0: not known
    LQAudioPlayerTransactionMetric metric; // of the current or the last play

signals:
    void prepareStateChanged(LQAudioPlayItem::PrepareState state);

private:
    PrepareState prepareState_ = NotPrepared;
    std::shared_ptr<LQRemoteSong> song_;
};

using PlayItemPtr = std::shared_ptr<LQAudioPlayItem>;
using PlayItems = QList<PlayItemPtr>;

// Gets an item its address.
class LQAudioPlayerPlayItemDetailProvider {
public:
    virtual ~LQAudioPlayerPlayItemDetailProvider() = default;
    virtual bool canPreparePlayItem(const LQAudioPlayItem& item) const = 0;
    // The item's state tells when it is done, at once or later.
    virtual void preparePlayItemIfNeeded(const PlayItemPtr& item) = 0;
};
