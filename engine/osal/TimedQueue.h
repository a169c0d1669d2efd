#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

namespace tonvale {

// Runs tasks on a thread of its own, each at its time, those of one time in the
// order of their posting. The destructor waits for the running task only.
class TimedQueue {
public:
    using Clock = std::chrono::steady_clock;

    explicit TimedQueue(const char* threadName);
    ~TimedQueue();

    void post(std::function<void()> task, Clock::duration delay = {});

private:
    void run(std::stop_token stop);

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::multimap<Clock::time_point, std::function<void()>> tasks_;
    std::jthread thread_;
};

} // namespace tonvale
