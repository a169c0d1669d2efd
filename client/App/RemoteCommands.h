#pragma once

#include "platform/MediaRemote.h"

#include <QTimer>

// Media keys and the desktop's own controls move the player, and are shown what
// it plays.
class RemoteCommands : public QObject {
    Q_OBJECT
public:
    explicit RemoteCommands(QObject* parent = nullptr);

    platform::MediaRemote& remote() { return remote_; }
    // What plays now; at each change of the song, the state, the position or the volume.
    void showPlayer();

private:
    void play();
    void pause();
    void changePosition(platform::MediaRemote::Time position);

    platform::MediaRemote remote_;
    // Desktops pause, move and play again when the user drags their slider.
    // Only a pause that stays one counts as a click.
    QTimer lazyTrackPause_;
    bool positionChanged_ = false;
};
