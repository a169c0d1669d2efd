/*
 * Hands tasks to the application object's thread through Qt's event loop; isMainThread() answers
 * false as long as there is no application object.
 */
#include "MainThread.h"

#include <QCoreApplication>
#include <QThread>
#include <QTimer>

namespace platform {

bool isMainThread() {
    return qApp && QThread::currentThread() == qApp->thread();
}

void runOnMainThread(std::function<void()> task) {
    QMetaObject::invokeMethod(qApp, std::move(task), Qt::QueuedConnection);
}

void runOnMainThreadAfter(std::chrono::milliseconds delay, QObject* context, std::function<void()> task) {
    QTimer::singleShot(delay, context, std::move(task));
}

} // namespace platform
