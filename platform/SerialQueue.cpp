#include "SerialQueue.h"

#include "CrashRecorder.h"
#include "ThreadName.h"

#include <QCoreApplication>
#include <QMutex>
#include <QThread>
#include <QThreadPool>
#include <QWaitCondition>

#include <deque>
#include <semaphore>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

// A pool of our own: tasks may wait for disk or network, which would starve the
// global pool that Qt uses for its own short jobs.
QThreadPool& workers() {
    static QThreadPool pool;
    static const bool sized = [] {
        pool.setMaxThreadCount(std::max(8, QThread::idealThreadCount() * 2));
        // Tasks use objects that live as long as the process; when those begin to
        // go, after the application, no task may run any more.
        qAddPostRoutine([] { pool.waitForDone(); });
        return true;
    }();
    Q_UNUSED(sized)
    return pool;
}

thread_local const void* runningQueue = nullptr;

} // namespace

LentPlace::LentPlace() {
    workers().releaseThread();
}

LentPlace::~LentPlace() {
    workers().reserveThread();
}

struct SerialQueue::Private {
    QString name;
    QMutex mutex;
    QWaitCondition idle;
    std::deque<std::function<void()>> tasks;
    bool running = false;

    void drain() {
        runningQueue = this;
        setThreadName(name);
        QMutexLocker lock(&mutex);
        while (!tasks.empty()) {
            {
                const auto task = std::move(tasks.front());
                tasks.pop_front();
                lock.unlock();
                task();
            } // what the task held goes before the lock is taken again
            lock.relock();
        }
        running = false;
        runningQueue = nullptr;
        setThreadName(u"worker"_s);
        idle.wakeAll();
    }
};

SerialQueue::SerialQueue(const QString& name) : d_(std::make_shared<Private>()) {
    workers(); // the pool has to outlive queues that live as long as the process
    d_->name = name;
}

SerialQueue::~SerialQueue() {
    if (runningQueue == d_.get())
        return; // its last task owned it; the rest still runs
    QMutexLocker lock(&d_->mutex);
    if (!d_->running)
        return; // when the process ends, the pool may have gone first
    const LentPlace lent;
    while (d_->running)
        d_->idle.wait(&d_->mutex);
}

void SerialQueue::async(std::function<void()> task) {
    const QMutexLocker lock(&d_->mutex);
    d_->tasks.push_back(std::move(task));
    if (!d_->running) {
        d_->running = true;
        runInBackground([self = d_] { self->drain(); });
    }
}

void SerialQueue::sync(const std::function<void()>& task) {
    if (runningQueue == d_.get()) {
        task();
        return;
    }
    std::binary_semaphore done(0);
    async([&] {
        task();
        done.release();
    });
    const LentPlace lent;
    done.acquire();
}

void runInBackground(std::function<void()> task) {
    workers().start([task = std::move(task)] {
        recordStackOverflows();
        task();
    });
}

} // namespace platform
