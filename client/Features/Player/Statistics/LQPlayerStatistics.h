#pragma once

#include "Base/Core/LQError.h"

class LQAudioPlayItem;

// Learns the moments of an item's life, in this order: startPlay, playing (again
// with each resume), completePlay or exception, leave. Main thread.
class LQPlayerStatistics {
public:
    virtual ~LQPlayerStatistics() = default;
    virtual void startPlay(const std::shared_ptr<LQAudioPlayItem>&) {}
    virtual void playing(const std::shared_ptr<LQAudioPlayItem>&) {}
    virtual void completePlay(const std::shared_ptr<LQAudioPlayItem>&) {}
    virtual void exception(const std::shared_ptr<LQAudioPlayItem>&, const LQError&) {}
    virtual void leave(const std::shared_ptr<LQAudioPlayItem>&) {}
};
