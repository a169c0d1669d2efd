#include "platform/ApplicationLifecycle.h"

#include "platform/MainThread.h"
#include "platform/UserDefaults.h"

#include <QGuiApplication>
#include <QSocketNotifier>
#include <QThread>
#include <QWindow>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <unistd.h>

using namespace std::chrono_literals;

namespace platform {

namespace {

int signalPipe[2];

// At a log-out the display or the session manager may go first, and their libraries call exit()
// from wherever they notice. That takes static objects away while the player and others use them.
// A thread's own objects go before those.
struct SuddenEnd {
    ~SuddenEnd() {
        if (!qApp)
            return;
        if (qApp->thread()->loopLevel() > 0) // else it was about to end, and has saved
            save();
        _exit(EXIT_FAILURE);
    }
    const std::function<void()> save;
};

} // namespace

ApplicationLifecycle& ApplicationLifecycle::instance() {
    static auto* const lifecycle = new ApplicationLifecycle; // goes with the application object
    return *lifecycle;
}

ApplicationLifecycle::ApplicationLifecycle() : QObject(qApp) {
    // Qt's own state stays "active", and says nothing, when the active window is closed.
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, [this](const QWindow* window) {
        tellChange();
        if (window)
            connect(window, &QWindow::visibleChanged, this, &ApplicationLifecycle::tellChangeSoon,
                    Qt::UniqueConnection);
    });
    const auto save = [this] {
        emit willTerminate();
        UserDefaults::standard().synchronize();
    };
    connect(qApp, &QCoreApplication::aboutToQuit, this, save);
    thread_local const SuddenEnd suddenEnd{save};
    watchSignals();
}

bool ApplicationLifecycle::isActive() {
    return QGuiApplication::focusWindow() != nullptr;
}

void ApplicationLifecycle::tellChange() {
    const bool isActiveNow = isActive();
    if (std::exchange(wasActive_, isActiveNow) == isActiveNow)
        return;
    if (isActiveNow)
        emit didBecomeActive();
    else
        emit didResignActive();
}

// After a dialog, the keyboard takes a moment to reach the next window.
void ApplicationLifecycle::tellChangeSoon() {
    runOnMainThreadAfter(500ms, this, [this] { tellChange(); });
}

void ApplicationLifecycle::watchSignals() {
    // A handler may do next to nothing; one byte through a pipe brings the
    // signal to the event loop.
    if (pipe(signalPipe) != 0)
        return;
    auto* const notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [notifier] {
        notifier->setEnabled(false);
        QCoreApplication::exit(); // quit() would ask the windows, and any of them could refuse
    });
    struct sigaction action = {};
    action.sa_handler = [](int number) {
        static std::atomic<time_t> first = 0;
        if (first == 0) {
            first = time(nullptr);
            const char byte = 0;
            [[maybe_unused]] const auto written = write(signalPipe[1], &byte, 1);
        } else if (time(nullptr) > first + 1) {
            // Told again, it ends the hard way, should it hang. Right after the first, the signal is only
            // the same once more: from a log-out, or `timeout`, which tell whoever started it, too.
            std::signal(number, SIG_DFL);
            std::raise(number);
        }
    };
    action.sa_flags = SA_RESTART;
    for (const int number : {SIGTERM, SIGINT, SIGHUP})
        sigaction(number, &action, nullptr);
}

} // namespace platform
