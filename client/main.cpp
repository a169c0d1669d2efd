#include "PlainWindow.h"

#include "ApplicationLifecycle.h"
#include "MainThread.h"
#include "SingleInstance.h"

#include "tonvale/KWMediaPlayerProxy.h"

#include <QApplication>
#include <QFileInfo>

namespace {

// Relative names mean this start's folder, not the first one's.
QStringList filesFromArguments(const QStringList& arguments) {
    QStringList files;
    for (const auto& argument : arguments)
        files << (argument.contains(QStringLiteral("://")) ? argument
                                                           : QFileInfo(argument).absoluteFilePath());
    return files;
}

} // namespace

int main(int argc, char** argv) {
    // Tool windows are placed beside their parent, which Wayland refuses.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM") && qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    QApplication application(argc, argv);
    QApplication::setApplicationName(QStringLiteral("PeloraMac"));
    QApplication::setApplicationDisplayName(QStringLiteral("Pelora"));
    QApplication::setApplicationVersion(QStringLiteral(PELORA_VERSION));

    const auto files = filesFromArguments(application.arguments().mid(1));
    platform::SingleInstance instance;
    if (!instance.claim(files))
        return 0;
    platform::ApplicationLifecycle::instance();
    tonvale::setMainThreadRunner(platform::runOnMainThread);

    PlainWindow window;
    QObject::connect(&instance, &platform::SingleInstance::openRequested, &window, &PlainWindow::play);
    QObject::connect(&instance, &platform::SingleInstance::activated, &window, [&] {
        window.showNormal();
        window.raise();
        window.activateWindow();
    });
    window.show();
    if (!files.isEmpty())
        window.play(files);
    return application.exec();
}
