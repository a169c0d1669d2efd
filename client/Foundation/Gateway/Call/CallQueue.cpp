#include "CallQueue.h"

#include "platform/MainThread.h"

namespace {
// As many connections as the network layer opens to one host.
constexpr int places = 6;
} // namespace

void CallQueue::enter(Turn turn, bool first) {
    if (first)
        state_->waiting.push_front(std::move(turn));
    else
        state_->waiting.push_back(std::move(turn));
    next(state_);
}

void CallQueue::next(const std::shared_ptr<State>& state) {
    if (state->out >= places || state->waiting.empty())
        return;
    const Turn turn = std::move(state->waiting.front());
    state->waiting.pop_front();
    ++state->out;
    turn(Place(nullptr, [state](void*) {
        // Later: one call is made ready in a turn of the event loop, not all that wait.
        platform::runOnMainThread([state] {
            --state->out;
            next(state);
        });
    }));
}
