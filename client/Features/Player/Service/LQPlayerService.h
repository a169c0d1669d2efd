#pragma once

#include "Shell/Neighbours.h" // names of LQPlayItemChanged- and LQPlayerStatusChangedNotification

#include <QObject>
#include <QStringList>
#include <QVariantMap>

#include <functional>
#include <memory>
#include <optional>

class LQSong;
class QAbstractButton;

// While a song plays, once a second. User info: "playlist", "currentSong" (absent
// without one), "status" and "progress", the fraction that has been played.
inline const QString LQPlayProgressChangedNotification = QStringLiteral("LQPlayProgressChangedNotification");

// The one entry point for playing: every menu, key, page and view asks it, and
// learns from it what plays. Main thread only.
//
// Posts LQPlayerStatusChangedNotification with each report of the player's
// state, changed or not ("playlist", and "status": "play" or "pause"), and
// LQPlayItemChangedNotification with each report of its item ("playlist", and
// "currentSong" as dictionaryWithSong() tells it). The signals, too, come with
// every report.
class LQPlayerService : public QObject {
    Q_OBJECT
public:
    enum State { Playing, Paused, Stopped };

    static LQPlayerService& sharedInstance();

    // Its commands and page events.
    static void registerLQShell();

    // Makes the list the active one, with these songs alone. Without an index
    // it begins where the list's mode begins.
    void playWithSongIds(const QStringList& songIds, const QString& playlistId,
                         std::optional<qsizetype> index = {});
    void playWithAudioIds(const QStringList& audioIds, const QString& playlistId,
                          std::optional<qsizetype> index = {});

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
    std::shared_ptr<LQSong> currentSong() const;
    State playState() const;
    bool isPlaying() const;
    double duration() const;     // seconds; 0: not known
    double playbackTime() const; // seconds
    double progress() const;     // 0 to 1; the target while a seek is under way

    // What the listener set, 0 to 1, whatever softens the sound at the moment.
    double volume() const;
    void setVolume(double volume);
    bool isMute() const;
    void setMute(bool mute); // false: back to the volume before

    // 2 standard, 3 high, 4 lossless.
    int playQuality() const;
    bool canChangePlayQualityForCurrentSong() const;
    QList<int> availableQualitiesForCurrentSong() const;
    void changePlayQuality(int quality);

    // Endless lists that the service fills.
    void radioGuess();
    void radioPrivate();
    void radioDifferent();
    void radioArtist(qint64 artistId);
    void radioSimilarSongs(qint64 songId);

    // A click on a control: counted with what LQPlayControlTracking says of the
    // sender, then done.
    void playOrPause(const QObject* sender);
    void playPrevious(const QObject* sender);
    void playNext(const QObject* sender);
    void toggleFavorite(const QObject* sender); // of the playing song; a burst of clicks is one

    // Counted only.
    void trackPlayOrPause(const QObject* sender);
    void trackFavorite(const QObject* sender);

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
    void playQualityChanged(int quality);
    void currentSongFavoriteChanged(bool favorite); // another song, or another mind
};
