#include "platform/ApplicationLifecycle.h"

#include "platform/UserDefaults.h"

#include <QGuiApplication>
#include <QSocketNotifier>

#include <csignal>
#include <unistd.h>

namespace platform {

namespace {

int signalPipe[2];

} // namespace

ApplicationLifecycle& ApplicationLifecycle::instance() {
    static auto* const lifecycle = new ApplicationLifecycle; // goes with the application object
    return *lifecycle;
}

ApplicationLifecycle::ApplicationLifecycle() : QObject(qApp) {
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            emit didBecomeActive();
        else if (state == Qt::ApplicationInactive)
            emit didResignActive();
    });
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        emit willTerminate();
        UserDefaults::standard().synchronize();
    });
    watchSignals();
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
    action.sa_handler = [](int) {
        const char byte = 0;
        [[maybe_unused]] const auto written = write(signalPipe[1], &byte, 1);
    };
    // The second signal ends the process the hard way, should it hang.
    action.sa_flags = static_cast<int>(SA_RESTART | SA_RESETHAND);
    for (const int number : {SIGTERM, SIGINT, SIGHUP})
        sigaction(number, &action, nullptr);
}

} // namespace platform
