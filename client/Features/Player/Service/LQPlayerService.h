#pragma once

#include "LQPlayControlTracking.h"
#include "Player/AudioPlayer/LQAudioPlayer.h"

#include <QBasicTimer>
#include <QPointer>
#include <QStringList>
#include <QVariantMap>

#include <functional>

class ItemSources;
class LQAudioListPlayer;
class LQPlayerStatistics;
class LQSongPlaylist;
class PlayerVolume;
class QAbstractButton;

// What plays is another song, or more is known of it. User info: "playlist",
// and "currentSong" as dictionaryWithSong() tells it.
inline const QString LQPlayItemChangedNotification = QStringLiteral("LQPlayItemChangedNotification");
// With each report of the player's state, changed or not. User info: "playlist",
// and "status", which is "play" or "pause".
inline const QString LQPlayerStatusChangedNotification = QStringLiteral("LQPlayerStatusChangedNotification");
// While a song plays, once a second. User info: "playlist", "currentSong" (absent
// without one), "status" and "progress", the fraction that has been played.
inline const QString LQPlayProgressChangedNotification = QStringLiteral("LQPlayProgressChangedNotification");

// The one entry point for playing: every menu, key, page and view asks it, and
// learns from it what plays, by the notifications above and by signals, which
// come with every report, too. Main thread only.
class LQPlayerService : public QObject {
    Q_OBJECT
public:
    enum State { Playing, Paused, Stopped };

    // Made on first use, with the queue of the last run, and gone with the
    // application object.
    static LQPlayerService& sharedInstance();

    // The shared instance from now on.
    explicit LQPlayerService(std::unique_ptr<LQAudioListPlayer> player, QObject* parent = nullptr);
    ~LQPlayerService() override;

    // Makes the list the active one, with these songs alone. Without an index
    // it begins where the list's mode begins.
    void playWithSongIds(const QStringList& songIds, const QString& playlistId,
                         std::optional<qsizetype> index = {});
    void playWithAudioIds(const QStringList& audioIds, const QString& playlistId,
                          std::optional<qsizetype> index = {});

    // The listener asks for something else to hear, or for silence: what they asked for
    // before and hasn't begun yet won't. Where an answer comes late, this tells whether
    // it still is what they want.
    std::function<bool()> newWish();

    // At once, or when it is known whether the songs that were chosen last may play, or the
    // listener asks for something else: who adds more to the queue means the one with these.
    void whenChosen(std::function<void()> step);

    // Of the active list, as soon as it is prepared.
    void play();
    void play(qsizetype index);
    void playWithSongId(qint64 songId);
    void playWithAudioId(qint64 audioId);
    void playWithSong(const std::shared_ptr<LQSong>& song);
    void playNext();
    void playPrevious();

    void pause();
    void togglePlaying();
    void seek(double fraction); // 0 to 1 of the song

    // Null until the first item; stays when the list becomes empty.
    std::shared_ptr<LQSong> currentSong() const { return currentSong_; }
    State playState() const;
    QString statusText() const; // "play" or "pause", as pages know it
    bool isPlaying() const { return isPlaying_; }
    bool didStartPlay() const { return didStartPlay_; } // anything, since the application's start
    double duration() const;                            // seconds; 0: not known
    double playbackTime() const;                        // seconds
    double progress() const;                            // 0 to 1; the target while a seek is under way
    bool isSeeking() const { return seekingProgress_ > 0; }

    // What the listener set, 0 to 1, whatever softens the sound at the moment.
    double volume() const;
    void setVolume(double volume);
    bool isMute() const;
    void setMute(bool mute); // false: back to the volume before

    // 2 standard, 3 high, 4 lossless.
    qint64 playQuality() const;
    bool canChangePlayQualityForCurrentSong() const;
    QList<qint64> availableQualitiesForCurrentSong() const;
    void changePlayQuality(qint64 quality);

    // Endless lists that the service fills.
    void radioGuess();
    void radioPrivate();
    void radioDifferent();
    void radioArtist(qint64 artistId);
    void radioSimilarSongs(qint64 songId);

    // A click: counted, then done.
    void playOrPause(const LQPlayControlTracking& sender);
    void playPrevious(const LQPlayControlTracking& sender);
    void playNext(const LQPlayControlTracking& sender);
    // Of the song that plays at the click; a burst of clicks is one. Quiet: without a message when it is
    // done.
    void toggleFavorite(const LQPlayControlTracking& sender, bool quiet = false);

    // Counted only.
    void trackPlayOrPause(const LQPlayControlTracking& sender);
    void trackFavorite(const LQPlayControlTracking& sender);

    // The button does it from now on, and shows what holds.
    void bindPlayButton(QAbstractButton* button);
    void bindPreviousButton(QAbstractButton* button);
    void bindNextButton(QAbstractButton* button);
    void bindFavoriteButton(QAbstractButton* button);

    // audioId, songId, songName, albumLogo, artistName and duration; empty for no song.
    static QVariantMap dictionaryWithSong(const std::shared_ptr<LQSong>& song);

signals:
    void playingChanged(bool playing); // before LQPlayerStatusChangedNotification
    void volumeChanged(double volume);
    void playQualityChanged(qint64 quality);
    void currentSongFavoriteChanged(bool favorite); // another song, or another mind

protected:
    void timerEvent(QTimerEvent* event) override; // once a second while playing

private:
    // Held by others, too, while its answer is awaited.
    struct Wish {
        bool isSilence = false;
    };

    void followPlayer();
    void followLists();
    void whenPrepared(std::function<void()> step);
    void finishChoice();
    void connectActiveList();
    void useActiveList(); // and its current item
    void playNeighbour(void (LQAudioListPlayer::*move)());
    void playFound(std::function<qint64(const LQSongPlaylist& list)> indexIn);
    LQPlayerStatistics& statistics();
    void playItem(const PlayItemPtr& item, bool wasFetched = false, bool wasAuthorized = false);
    void playerStateChanged(LQAudioPlayer::State state);
    void playItemChanged(const PlayItemPtr& item);
    void showItem(const PlayItemPtr& item);
    void completeSong();
    void playlistModified(const QString& playlist, bool isNew);
    void showFavorite();
    void post(const QString& notification, QVariantMap userInfo) const;

    std::unique_ptr<LQAudioListPlayer> player_;
    std::unique_ptr<PlayerVolume> volume_;
    std::unique_ptr<ItemSources> sources_;
    std::shared_ptr<LQSong> currentSong_;
    std::shared_ptr<LQSong> completing_;                    // the song whose details are awaited
    std::shared_ptr<LQPlayerStatistics> statistics_;        // of the list in which the current song began
    std::shared_ptr<Wish> wish_ = std::make_shared<Wish>(); // the latest
    QPointer<QObject> choice_;                              // until its answer has come
    std::vector<std::function<void()>> afterChoice_;
    bool isPlaying_ = false;
    bool didStartPlay_ = false;
    quint64 exceptionSkipCount_ = 0; // since the last song that played
    double seekingProgress_ = 0;     // a seek that is about to be made
    QBasicTimer progressTimer_;
    double playbackDuration_ = 0; // seconds; where the sound should be by the clock
};
