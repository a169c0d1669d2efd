#pragma once

#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "platform/UserNotification.h"

// Tells on the desktop which song has begun, while the listener is elsewhere.
class SongChangeNotice : public QObject {
    Q_OBJECT
public:
    explicit SongChangeNotice(QObject* parent);

    // With the song's cover, null when it couldn't be had.
    void songDidChange(const LQSimpleSongVM& song, const QImage& cover);

signals:
    void mainWindowRequested();

private:
    platform::UserNotification notification_;
    LQSimpleSongVM lastSong_;
};
