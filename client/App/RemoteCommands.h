#pragma once

#include "platform/MediaRemote.h"

#include <QTimer>

// Media keys and the desktop's own controls move the player.
class RemoteCommands : public QObject {
    Q_OBJECT
public:
    explicit RemoteCommands(QObject* parent = nullptr);

    platform::MediaRemote& remote() { return remote_; }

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
