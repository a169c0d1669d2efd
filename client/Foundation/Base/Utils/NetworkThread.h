#pragma once

#include <QMutex>
#include <QNetworkAccessManager>
#include <QThread>

#include <functional>
#include <memory>

// A thread with an access manager on it, for requests that are no concern of the
// main thread. Both end with the application; what is under way then fails. Never
// destroyed: callers may outlive the application object.
class NetworkThread : public QObject {
public:
    using Task = std::function<void(QNetworkAccessManager& manager)>;

    // `setUp` runs on the thread, before everything else.
    static NetworkThread& start(const QString& name, Task setUp = {});

    // Tasks run in the order of the calls; false when the thread has ended.
    bool run(Task task);
    bool hasEnded() const;

private:
    NetworkThread() = default;
    void end();

    mutable QMutex mutex_;
    bool ended_ = false;
    QThread thread_;
    std::unique_ptr<QNetworkAccessManager> manager_;
};
