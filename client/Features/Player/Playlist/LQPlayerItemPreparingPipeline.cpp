/*
 * Sends the items through the valves by recursion: run() calls one valve, whose completion calls
 * run() for the next, until none is left and the caller's `complete` gets what remains.
 */
#include "LQPlayerItemPreparingPipeline.h"

#include "PreparingValves.h"

namespace {

// The completion copies the shared valves and `complete`, so an answer that comes later still
// finds both.
void run(const std::shared_ptr<const LQPlayerItemPreparingPipeline::Valves>& valves, size_t next,
         const PlayItems& items, const LQPlayerItemPreparingValve::Complete& complete) {
    if (next == valves->size())
        return complete(items);
    (*valves)[next]->processSongs(items,
                                  [=](const PlayItems& passed) { run(valves, next + 1, passed, complete); });
}

} // namespace

std::shared_ptr<LQPlayerItemPreparingPipeline> LQPlayerItemPreparingPipeline::defaultPipeline() {
    return std::make_shared<LQPlayerItemPreparingPipeline>(
        Valves{std::make_shared<LQPlayerSongDetailFetcherValve>(),
               std::make_shared<LQPlayerSongPlayableFilterValve>()});
}

void LQPlayerItemPreparingPipeline::processSongs(const PlayItems& items, const Complete& complete) {
    if (complete)
        run(valves_, 0, items, complete);
}
