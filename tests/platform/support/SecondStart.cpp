// What a second start of the client does: hand its files over and end.
#include "ApplicationLifecycle.h"
#include "SingleInstance.h"
#include "UserDefaults.h"

#include <QCoreApplication>
#include <QGuiApplication>

#include <cstdio>

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    platform::SingleInstance instance;
    if (!instance.claim(application.arguments().mid(1)))
        return 10;
    // The first: holds something unsaved until it is told to end.
    QObject::connect(
        &platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::willTerminate,
        [] { platform::UserDefaults::standard().setValue(QStringLiteral("last"), QStringLiteral("words")); });
    std::puts("ready");
    std::fflush(stdout);
    return application.exec();
}
