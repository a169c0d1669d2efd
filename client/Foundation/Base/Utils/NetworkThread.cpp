/*
 * Runs network tasks on a thread of their own by posting them to an object that lives there. The
 * manager is made, used and destroyed on that thread, and the order of its event queue keeps these
 * steps apart. At the application's end each thread is stopped in turn, in the order they were
 * started.
 */
#include "NetworkThread.h"

#include <QCoreApplication>
#include <QNetworkReply>

#include <vector>

namespace {

// Ended together by one routine: Qt takes plain functions only.
std::vector<std::function<void()>>& endings() {
    static auto& all = *new std::vector<std::function<void()>>;
    return all;
}

QMutex endingsMutex;

} // namespace

NetworkThread& NetworkThread::start(const QString& name, Task setUp) {
    auto& network = *new NetworkThread;
    network.thread_.setObjectName(name);
    network.moveToThread(&network.thread_);
    network.thread_.start();
    QMetaObject::invokeMethod(&network, [&network, setUp = std::move(setUp)] {
        network.manager_ = std::make_unique<QNetworkAccessManager>();
        if (setUp)
            setUp(*network.manager_);
    });
    const QMutexLocker lock(&endingsMutex);
    if (endings().empty())
        qAddPostRoutine([] {
            for (const auto& end : endings())
                end();
        });
    endings().push_back([&network] { network.end(); });
    return network;
}

bool NetworkThread::run(Task task) {
    // Held while posting, so a task that was accepted stands in the queue before end() posts its
    // stop and still finds the manager.
    const QMutexLocker lock(&mutex_);
    if (ended_)
        return false;
    QMetaObject::invokeMethod(
        this, [this, task = std::move(task)] { task(*manager_); }, Qt::QueuedConnection);
    return true;
}

bool NetworkThread::hasEnded() const {
    const QMutexLocker lock(&mutex_);
    return ended_;
}

void NetworkThread::end() {
    {
        const QMutexLocker lock(&mutex_);
        ended_ = true;
    }
    const auto stop = [this] {
        // Aborting first lets the replies report their failure while the manager still exists.
        for (QNetworkReply* reply : manager_->findChildren<QNetworkReply*>())
            reply->abort();
        manager_.reset();
    };
    // Waits for the other thread, so end() must not run on that thread itself: it would wait for
    // itself forever.
    QMetaObject::invokeMethod(this, stop, Qt::BlockingQueuedConnection);
    thread_.quit();
    thread_.wait();
}
