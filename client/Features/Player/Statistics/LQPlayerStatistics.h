#pragma once

#include "Player/AudioPlayer/LQAudioPlayItem.h"

// Learns the moments of an item's life, in this order: startPlay, playing (again
// with each resume), completePlay or exception, leave. Main thread.
class LQPlayerStatistics {
public:
    virtual ~LQPlayerStatistics() = default;
    virtual void startPlay(const PlayItemPtr& item) = 0;
    virtual void playing(const PlayItemPtr& item) = 0;
    virtual void completePlay(const PlayItemPtr& item) = 0;
    virtual void exception(const PlayItemPtr& item, const LQError& error) = 0;
    virtual void leave(const PlayItemPtr& item) = 0;
};
