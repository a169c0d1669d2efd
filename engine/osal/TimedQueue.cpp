/*
 * Keeps tasks sorted by due time and runs them one after another on a single thread. post()
 * inserts and wakes run(), which sleeps until the first task is due.
 */
#include "TimedQueue.h"

#include "NamedThread.h"

namespace tonvale {

TimedQueue::TimedQueue(const char* threadName)
    : thread_(startThread(threadName, [this](std::stop_token stop) { run(std::move(stop)); })) {}

TimedQueue::~TimedQueue() {
    thread_.request_stop();
    thread_.join();
}

void TimedQueue::post(std::function<void()> task, Clock::duration delay) {
    {
        std::lock_guard lock(mutex_);
        tasks_.emplace(Clock::now() + delay, std::move(task));
    }
    changed_.notify_one();
}

void TimedQueue::run(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (!stop.stop_requested()) {
        if (tasks_.empty()) {
            changed_.wait(lock, stop, [this] { return !tasks_.empty(); });
            continue;
        }
        const auto next = tasks_.begin()->first;
        if (next > Clock::now()) {
            // Waiting for 500 ms, it wakes early for a task due at 200 ms, not for one at 800 ms.
            changed_.wait_until(lock, stop, next, [&] { return tasks_.begin()->first < next; });
            continue;
        }
        auto task = std::move(tasks_.extract(tasks_.begin()).mapped());
        // Unlocked, so that the task itself can call post().
        lock.unlock();
        task();
        task = nullptr; // what it owns goes before the lock comes back
        lock.lock();
    }
}

} // namespace tonvale
