#pragma once

#include <QObject>
#include <QUrl>

#include <chrono>
#include <memory>
#include <optional>

namespace platform {

// The keyboard's media keys, headset buttons and the desktop's own controls,
// and what they show as playing now. One for the application, on the main thread.
class MediaRemote : public QObject {
    Q_OBJECT
public:
    using Time = std::chrono::microseconds;

    struct Song {
        QString identifier, title, artist, album;
        QUrl cover;
        Time duration{0}; // 0: unknown
        bool operator==(const Song&) const = default;
    };
    enum class State { Playing, Paused, Stopped };

    explicit MediaRemote(QObject* parent = nullptr);
    ~MediaRemote() override;

    // Nothing: there is nothing to play, and the keys go to other players.
    void setSong(const std::optional<Song>& song);
    // Now, and at each jump; in between the position runs by itself while playing.
    void setPlayback(State state, Time position);
    void setVolume(double volume); // 0 to 1

signals:
    void togglePlayPause();
    void play();
    void pause();
    void next();
    void previous();
    void changePosition(std::chrono::microseconds position); // within the song
    void changeVolume(double volume);
    void raiseRequested();
    void quitRequested();

private:
    friend class MediaRemoteRoot;
    friend class MediaRemotePlayer;
    struct Private;
    const std::unique_ptr<Private> d_;
};

} // namespace platform
