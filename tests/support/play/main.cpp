/*
 * Plays one file or URL from the command line and prints each player event with its time and
 * position. The player's callbacks are queued as tasks, which main() runs one by one on its own
 * thread. The events drive the playback: prepared leads to an optional seek and the start,
 * completed to a stop, and stopped ends the loop.
 */
#include "tonvale/KWMediaPlayerProxy.h"

#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>

using namespace tonvale;

namespace {

// The main thread's tasks, as a client's event loop would have them.
struct Loop {
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> tasks;

    void post(std::function<void()> task) {
        std::lock_guard lock(mutex);
        tasks.push_back(std::move(task));
        changed.notify_one();
    }
    void runOne() {
        // Waits while the queue is empty. The lock is released before the task runs, because a
        // task that calls post() would otherwise block on the mutex its own thread holds.
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return !tasks.empty(); });
        const auto task = std::move(tasks.front());
        tasks.pop_front();
        lock.unlock();
        task();
    }
};

const char* nameOf(int32_t message) {
    using namespace player_message;
    switch (message) {
    case prepared:
        return "prepared";
    case playing:
        return "playing";
    case completed:
        return "completed";
    case paused:
        return "paused";
    case stopped:
    case stoppedByError:
        return "stopped";
    case error:
        return "error";
    case seekDone:
        return "seek done";
    case bufferingStarted:
        return "buffering started";
    case httpHeader:
        return "HTTP header";
    case streamCached:
        return "stream cached";
    case downloadSpeed:
        return "download speed";
    default:
        return "?";
    }
}

class Printer : public KWMediaPlayerEventChangedProtocol {
public:
    Printer(KWMediaPlayerProxy& player, double seekTo) : player_(player), seekTo_(seekTo) {}

    void mediaPlayerEventChanged(const KWMsgObject& event) override {
        const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - begin_;
        std::printf("%8.3f s  at %7.3f of %.3f s  %3d %s %d %d\n", elapsed.count(),
                    double(player_.getPosition().value) / 1000, double(player_.duration().value) / 1000,
                    event.iMsg, nameOf(event.iMsg), event.iError0, event.iError);
        // Into a pipe or file the output would be held in a buffer; this makes each line appear at
        // once.
        std::fflush(stdout);
        switch (event.iMsg) {
        // The position is set before the start and is in milliseconds: a start second of 12.5
        // becomes 12500.
        case player_message::prepared:
            if (seekTo_ > 0)
                player_.setPosition({int64_t(seekTo_ * 1000)});
            player_.start();
            break;
        // Only changes the exit code; the loop goes on until `stopped` arrives.
        case player_message::error:
            failed = true;
            break;
        case player_message::completed:
            player_.stop();
            break;
        case player_message::stopped:
            ended = true;
            break;
        default:
            break;
        }
    }

    bool ended = false;
    bool failed = false;

private:
    KWMediaPlayerProxy& player_;
    const double seekTo_;
    const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
};

} // namespace

int main(int count, char** arguments) {
    if (count < 2) {
        std::fprintf(stderr, "usage: tonvale-play FILE|URL [START-SECOND [CACHE-FILE]]\n");
        return 2;
    }
    // Declared before the player and so destroyed after it, as the runner keeps a reference to it.
    Loop loop;
    setMainThreadRunner([&loop](std::function<void()> task) { loop.post(std::move(task)); });
    KWMediaPlayerProxy player;
    // atof() gives 0 for text that is no number, and playback then starts without a seek.
    const auto printer = std::make_shared<Printer>(player, count > 2 ? std::atof(arguments[2]) : 0);
    player.setPlayerDelegate(printer);
    player.SetSpeedMonitortime(1);
    if (count > 3)
        player.SetCacheFilePath(arguments[3]);
    player.playWithUrl(arguments[1], count > 3 ? 0 : 1);
    // `ended` is looked at between tasks, so tasks still queued after `stopped` aren't run.
    while (!printer->ended)
        loop.runOne();
    return printer->failed ? 1 : 0;
}
