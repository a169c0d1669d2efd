#include "App/AppDelegate.h"
#include "Migration/LQAppMigrater.h"
#include "Pages/Profile/WebProfile.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/Drawing.h"
#include "platform/MainThread.h"
#include "platform/SingleInstance.h"

#include "tonvale/KWMediaPlayerProxy.h"

#include <QApplication>
#include <QFileInfo>
#include <QIcon>

using namespace Qt::StringLiterals;

namespace {

struct Arguments {
    QStringList files;
    QString action; // of the desktop file
};

Arguments parse(const QStringList& texts) {
    if (texts.value(0) == "--action"_L1)
        return {{}, texts.value(1)};
    Arguments arguments;
    // Relative names mean this start's folder, not the first one's.
    for (const auto& text : texts)
        arguments.files << (text.contains(u"://"_s) ? text : QFileInfo(text).absoluteFilePath());
    return arguments;
}

} // namespace

int main(int argc, char** argv) {
    // Tool windows are placed beside their parent, which Wayland refuses.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM") && qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    platform::chooseDrawing();
    WebProfile::prepare();
    QApplication application(argc, argv);
    QApplication::setApplicationName(u"PeloraMac"_s);
    QApplication::setApplicationDisplayName(u"Pelora"_s);
    QApplication::setApplicationVersion(QStringLiteral(PELORA_VERSION));
    QApplication::setDesktopFileName(u"com.pelora.macclient"_s);
    QApplication::setWindowIcon(QIcon(u":/icons/com.pelora.macclient.svg"_s));
    QApplication::setQuitOnLastWindowClosed(false); // the music may go on without one

    const Arguments arguments = parse(application.arguments().mid(1));
    platform::SingleInstance instance;
    if (!instance.claim(arguments.files, arguments.action))
        return 0;
    LQAppMigrater::finish();
    platform::ApplicationLifecycle::instance();
    tonvale::setMainThreadRunner(platform::runOnMainThread);

    AppDelegate delegate;
    QObject::connect(&instance, &platform::SingleInstance::activated, &delegate,
                     &AppDelegate::showCurrentWindow);
    QObject::connect(&instance, &platform::SingleInstance::openRequested, &delegate, &AppDelegate::openFiles);
    QObject::connect(&instance, &platform::SingleInstance::actionRequested, &delegate,
                     &AppDelegate::performDockAction);
    delegate.applicationDidFinishLaunching();
    delegate.openFiles(arguments.files);
    if (!arguments.action.isEmpty())
        delegate.performDockAction(arguments.action);
    return application.exec();
}
