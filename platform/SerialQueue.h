#pragma once

#include <functional>
#include <memory>

#include <QString>

namespace platform {

// Tasks run one after the other, in order, off the calling thread. The queue
// owns no thread: it borrows one of the worker pool while it has work.
class SerialQueue {
public:
    explicit SerialQueue(const QString& name);
    ~SerialQueue(); // waits until everything handed over has run
    SerialQueue(const SerialQueue&) = delete;
    SerialQueue& operator=(const SerialQueue&) = delete;

    void async(std::function<void()> task);
    // Waits for the task and all before it; from within the queue it runs at once.
    void sync(const std::function<void()>& task);

private:
    struct Private;
    std::shared_ptr<Private> d_;
};

// Lends this thread's place in the pool to another while it waits. Without that,
// tasks that fill the pool could all wait for one that finds no thread to run on.
class LentPlace {
public:
    LentPlace();
    ~LentPlace();
    LentPlace(const LentPlace&) = delete;
    LentPlace& operator=(const LentPlace&) = delete;
};

// Runs a task on the worker pool, in no particular order.
void runInBackground(std::function<void()> task);

} // namespace platform
