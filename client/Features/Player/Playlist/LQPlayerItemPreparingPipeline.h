#pragma once

#include "Player/AudioPlayer/LQAudioPlayItem.h"

#include <functional>
#include <vector>

// One step that play items go through before they enter a list. Calls `complete`
// exactly once with the items to pass on, at once or later.
class LQPlayerItemPreparingValve {
public:
    using Complete = std::function<void(const PlayItems& items)>;

    virtual ~LQPlayerItemPreparingValve() = default;
    virtual void processSongs(const PlayItems& items, const Complete& complete) = 0;
};

// Valves one after the other, as one valve. Each sees what the one before let
// through. Runs are independent of each other, and end even if the pipeline goes.
class LQPlayerItemPreparingPipeline : public LQPlayerItemPreparingValve {
public:
    using Valves = std::vector<std::shared_ptr<LQPlayerItemPreparingValve>>;

    // Gets the items' details, then drops what can't be played.
    static std::shared_ptr<LQPlayerItemPreparingPipeline> defaultPipeline();

    explicit LQPlayerItemPreparingPipeline(Valves valves)
        : valves_(std::make_shared<Valves>(std::move(valves))) {}

    void processSongs(const PlayItems& items, const Complete& complete) override;

private:
    const std::shared_ptr<const Valves> valves_;
};
