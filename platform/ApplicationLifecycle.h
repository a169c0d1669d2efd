#pragma once

#include <QObject>

namespace platform {

// The application's life as the desktop sees it. Ending by menu, session end or
// signal (SIGTERM, SIGINT, SIGHUP) all pass through willTerminate().
class ApplicationLifecycle : public QObject {
    Q_OBJECT
public:
    static ApplicationLifecycle& instance(); // main thread, after the application object
    static bool isActive();                  // one of its windows has the keyboard

signals:
    void didBecomeActive();
    void didResignActive();
    void willTerminate(); // the last moment to save, on the main thread, once

private:
    ApplicationLifecycle();
    void tellChange();
    void tellChangeSoon();
    void watchSignals();

    bool wasActive_ = isActive();
};

} // namespace platform
