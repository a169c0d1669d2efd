/*
 * Reads the command line, settles whether this process is the one to run, and starts the
 * application. Requests for help or version are answered without a display. Otherwise the platform
 * is prepared, QApplication is made, and the instance is claimed before migration and the delegate
 * begin. Addresses and actions reach the same delegate methods, whether they come from this start
 * or through the instance's signals.
 */
#include "App/AppDelegate.h"
#include "Migration/LQAppMigrater.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/Drawing.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"
#include "platform/SingleInstance.h"
#include "platform/ThreadMemory.h"
#include "platform/WebEngine.h"
#include "platform/WindowSystem.h"

#include "tonvale/KWMediaPlayerProxy.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QFileInfo>
#include <QIcon>

using namespace Qt::StringLiterals;

namespace {

struct Arguments {
    QStringList addresses; // of files, folders and links
    QString action;        // of the desktop file
};

// Ends the program when only its usage or version is wanted. Options that it
// doesn't know may be the page engine's.
Arguments parse(QStringList texts) {
    // An existing file named "-v" becomes an absolute path here, so the parser takes it for an
    // address and not for an option.
    for (QString& text : texts)
        if (text.startsWith(u'-') && QFileInfo::exists(text)) // a file, whatever its name looks like
            text = QFileInfo(text).absoluteFilePath();
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addVersionOption();
    const QCommandLineOption action(u"action"_s, u"playOrPause, playPrevious or playNext"_s, u"name"_s);
    parser.addOption(action);
    parser.addPositionalArgument(u"addresses"_s, u"Audio files, a folder, or pelora: links to open"_s,
                                 u"[addresses...]"_s);
    parser.parse(texts);
    if (parser.isSet(u"help"_s))
        parser.showHelp();
    // parse() only records options. process() acts on this one, prints the help and exits; it gets
    // a list of its own, so no unknown option can stop it.
    if (parser.isSet(u"help-all"_s))
        parser.process({texts.first(), u"--help-all"_s});
    if (parser.isSet(u"version"_s))
        parser.showVersion();
    // A name without a scheme, or one that exists as a file, is made absolute: "song.mp3" started
    // in /music becomes "/music/song.mp3". A link such as "pelora:x" stays as it is.
    Arguments arguments{{}, parser.value(action)};
    // Relative names mean this start's folder, not the first one's.
    for (const QString& text : parser.positionalArguments())
        arguments.addresses << (QUrl(text).scheme().isEmpty() || QFileInfo::exists(text)
                                    ? QFileInfo(text).absoluteFilePath()
                                    : text);
    return arguments;
}

// Usage and version are wanted also where there is no display.
bool asksForWords(const std::vector<std::string>& texts) {
    constexpr std::array questions{"-h", "--help", "--help-all", "-v", "--version"};
    return std::ranges::find_first_of(texts, questions) != texts.end();
}

} // namespace

int main(int argc, char** argv) {
    QCoreApplication::setApplicationName(u"PeloraMac"_s);
    QCoreApplication::setApplicationVersion(QStringLiteral(PELORA_VERSION));
    // parse() normally exits in here. If the match was only a file's name it returns, the
    // temporary application ends with the statement, and the usual start follows.
    if (asksForWords({argv, argv + argc}))
        parse(QCoreApplication(argc, argv).arguments());

    // Ahead of QApplication, because Qt settles its platform plugin while that is constructed.
    platform::shareMemoryAmongThreads();
    platform::chooseWindowSystem();
    platform::chooseDrawing();
    platform::WebEngine::prepare();
    QApplication application(argc, argv);
    QApplication::setApplicationDisplayName(u"Pelora"_s);
    QApplication::setDesktopFileName(u"com.pelora.macclient"_s);
    QApplication::setWindowIcon(QIcon(u":/icons/com.pelora.macclient.svg"_s));
    QApplication::setQuitOnLastWindowClosed(false); // the music may go on without one

    const Arguments arguments = parse(application.arguments());
    platform::paths::makePrivate();
    platform::SingleInstance instance;
    // When claim() answers false, the process ends here, before migration and the delegate, with
    // the addresses and action already handed over in the call.
    if (!instance.claim(arguments.addresses, arguments.action))
        return 0;
    LQAppMigrater::finish();
    platform::ApplicationLifecycle::instance();
    // Both calls stand before the delegate, so that players made from there on find the runner and
    // the name. The second one reads the names given to QApplication above.
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    tonvale::setApplication(QApplication::applicationDisplayName().toStdString(),
                            QApplication::desktopFileName().toStdString());

    // Declared after instance and so destroyed before it, which also ends the connections below.
    AppDelegate delegate;
    QObject::connect(&instance, &platform::SingleInstance::activated, &delegate,
                     &AppDelegate::showMainWindow); // the mini window may have been closed
    QObject::connect(&instance, &platform::SingleInstance::openRequested, &delegate, &AppDelegate::open);
    QObject::connect(&instance, &platform::SingleInstance::actionRequested, &delegate,
                     &AppDelegate::performDockAction);
    // Launching is finished before the delegate gets this start's own addresses and action.
    delegate.applicationDidFinishLaunching();
    delegate.open(arguments.addresses);
    if (!arguments.action.isEmpty())
        delegate.performDockAction(arguments.action);
    return application.exec();
}
