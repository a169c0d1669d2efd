#pragma once

namespace platform {
class MediaRemote;
}

// Keeps the desktop's own controls told what plays.
class LQNowPlayingInfoUpdater {
public:
    // From now on, for as long as the remote lives.
    static void setUp(platform::MediaRemote& remote);
};
