#pragma once

#include "InterimQueue.h"
#include "Neighbours/Neighbours.h"

#include "tonvale/KWMediaPlayerProxy.h"

// The queue has other songs now.
inline const QString LQPlaylistModifiedNotification = QStringLiteral("LQPlaylistModifiedNotificaition");

inline const QString LQPlayModeChangedEventNotification =
    QStringLiteral("LQPlayModeChangedEventNotification");

// Plays one queue of the service's songs and of files, until the player core
// with its lists, radios and rights takes this place.
class InterimPlayer : public PlayerNeighbour {
public:
    InterimPlayer();
    ~InterimPlayer() override;

    void registerLQShell() override;
    void playWithSongIds(const QStringList& songIds, const QString& playlist) override;
    // With the song of that identifier first; else with the one at `index`.
    void playWithSongIds(const QStringList& songIds, const QString& playlist, qint64 first, qsizetype index);
    void addSongIds(const QStringList& songIds, InterimQueue::Place place);
    // Right after the song that plays now, which they end.
    void playSongs(const LQSongs& songs);
    void playAt(qsizetype index);
    void clear();
    void play() override;
    void pause() override;
    void playNext() override;
    void playPrevious() override;
    void seek(double ratio) override;
    State playState() const override;
    std::shared_ptr<LQSong> currentSong() const override { return queue_.current(); }
    double position() const override;
    double duration() const override;
    double volume() const override { return volume_; }
    void setVolume(double volume) override;

    const InterimQueue& queue() const { return queue_; }
    QString playlist() const { return playlist_; }
    void setMode(InterimQueue::Mode mode);
    // As pages name them: "RepeatAll", "RepeatOne" or "Random"; "play" or "pause".
    QString modeText() const;
    QString statusText() const {
        return playState() == Playing ? QStringLiteral("play") : QStringLiteral("pause");
    }
    // A song of the queue as pages get it; empty for none.
    static QVariantMap summary(const std::shared_ptr<LQSong>& song);

private:
    struct Events;

    using Songs = std::function<void(const LQSongs& songs)>;
    void fetch(const QStringList& songIds, Songs completion);
    void open();
    void announce(const QString& notification, const QString& key, const QVariant& value) const;
    void handle(const tonvale::KWMsgObject& event);

    InterimQueue queue_;
    QString playlist_ = QStringLiteral("mainlist");
    int request_ = 0;          // only the latest choice of songs counts
    qsizetype unplayable_ = 0; // files in a row
    double volume_ = 1;
    std::shared_ptr<Events> events_;
    tonvale::KWMediaPlayerProxy player_;
};
