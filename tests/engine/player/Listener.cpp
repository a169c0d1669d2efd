#include "Listener.h"

#include "Player.h"

#include <algorithm>

namespace test {
namespace {

struct MainThread {
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> tasks;
} mainThread;

using Clock = std::chrono::steady_clock;

// Runs one task; false when none came in time.
bool runOne(Clock::time_point deadline) {
    std::unique_lock lock(mainThread.mutex);
    if (!mainThread.changed.wait_until(lock, deadline, [] { return !mainThread.tasks.empty(); }))
        return false;
    const auto task = std::move(mainThread.tasks.front());
    mainThread.tasks.pop_front();
    lock.unlock();
    task();
    return true;
}

} // namespace

std::shared_ptr<Listener> Listener::make(std::function<std::unique_ptr<tonvale::AudioOutput>()> makeOutput) {
    tonvale::setMainThreadRunner([](std::function<void()> task) {
        std::lock_guard lock(mainThread.mutex);
        mainThread.tasks.push_back(std::move(task));
        mainThread.changed.notify_one();
    });
    const std::shared_ptr<Listener> listener(new Listener);
    if (!makeOutput)
        makeOutput = [device = listener->device] { return std::make_unique<NullOutput>(device); };
    tonvale::playerSetup().makeOutput = std::move(makeOutput);
    listener->player = std::make_unique<tonvale::KWMediaPlayerProxy>();
    listener->player->setPlayerDelegate(listener);
    return listener;
}

Listener::~Listener() {
    player.reset();
    std::lock_guard lock(mainThread.mutex);
    mainThread.tasks.clear();
}

void Listener::mediaPlayerEventChanged(const tonvale::KWMsgObject& event) {
    events.push_back(event);
    if (onEvent)
        onEvent(event);
}

std::optional<tonvale::KWMsgObject> Listener::waitFor(int32_t message) {
    const auto deadline = Clock::now() + std::chrono::seconds(30);
    for (;;) {
        const auto found = std::ranges::find(events, message, &tonvale::KWMsgObject::iMsg);
        if (found != events.end()) {
            const auto event = *found;
            events.erase(events.begin(), found + 1);
            return event;
        }
        if (!runOne(deadline))
            return std::nullopt;
    }
}

void Listener::runFor(std::chrono::milliseconds time) {
    const auto deadline = Clock::now() + time;
    while (runOne(deadline)) {
    }
}

bool Listener::prepare(const std::string& address) {
    player->playWithUrl(address, 1);
    return waitFor(tonvale::player_message::prepared).has_value();
}

std::vector<int32_t> messages(const std::vector<tonvale::KWMsgObject>& events) {
    std::vector<int32_t> codes;
    std::ranges::transform(events, std::back_inserter(codes), &tonvale::KWMsgObject::iMsg);
    return codes;
}

} // namespace test
