#pragma once

// Keeps the desktop told what plays.
class LQNowPlayingInfoUpdater {
public:
    static void setUp();
};
