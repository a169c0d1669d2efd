// What a second start of the client does: hand its files over and end.
#include "platform/ApplicationLifecycle.h"
#include "platform/SingleInstance.h"
#include "platform/UserDefaults.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QTimer>

#include <cstdio>
#include <cstdlib>

using namespace Qt::StringLiterals;

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    platform::SingleInstance instance;
    const QStringList arguments = application.arguments().mid(1);
    const bool action = arguments.value(0) == "--action"_L1;
    if (!instance.claim(action ? QStringList() : arguments, action ? arguments.value(1) : QString()))
        return 10;
    // The first: holds something unsaved until it is told to end.
    QObject::connect(
        &platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::willTerminate,
        [&] { platform::UserDefaults::standard().setValue(u"last"_s, QStringList(u"words"_s) + arguments); });
    if (arguments.contains("--exit"_L1)) // as Qt does it when the display goes away
        QTimer::singleShot(0, [] { std::exit(EXIT_FAILURE); });
    std::puts("ready");
    std::fflush(stdout);
    return application.exec();
}
