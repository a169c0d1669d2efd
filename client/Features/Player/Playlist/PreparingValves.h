#pragma once

#include "LQPlayerItemPreparingPipeline.h"
#include "LQSongToPlayItemFactory.h"

// Prepares the items as far as possible, and lets all of them through.
class LQPlayerSongDetailFetcherValve : public LQPlayerItemPreparingValve {
public:
    void processSongs(const PlayItems& items, const Complete& complete) override;

private:
    LQSongToPlayItemFactory factory_;
};

// Lets those through that can play.
class LQPlayerSongPlayableFilterValve : public LQPlayerItemPreparingValve {
public:
    void processSongs(const PlayItems& items, const Complete& complete) override;
};
