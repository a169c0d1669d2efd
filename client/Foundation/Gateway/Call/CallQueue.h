#pragma once

#include <deque>
#include <functional>
#include <memory>

// Lets a few calls be out at a time. The others wait here, unsigned: the network layer
// would hold them back as well, and signature and time-out would grow old there.
// Main thread only.
class CallQueue {
public:
    // A call's place among those that are out; free again when it is let go.
    using Place = std::shared_ptr<void>;
    using Turn = std::function<void(Place)>;

    // Runs `turn` when a place is free, which may be at once; `first`: before all that wait.
    void enter(Turn turn, bool first = false);

private:
    struct State {
        std::deque<Turn> waiting;
        int out = 0;
    };
    static void next(const std::shared_ptr<State>& state);

    const std::shared_ptr<State> state_ = std::make_shared<State>();
};
