/*
 * Checks how the client gets along with the desktop around it: its folders, the session bus, the
 * environment, signals and other running clients. Further bus connections of this same process
 * play the portal or a client that is ending. Where a real second process is needed, the helper
 * program SECOND_START runs, and its exit code, output and saved defaults tell how it fared. Cases
 * that claim the client's bus name in this process give it up at their end, because the next claim
 * would otherwise find it taken.
 */
#include "platform/ApplicationLifecycle.h"
#include "platform/MachineIdentifier.h"
#include "platform/Paths.h"
#include "platform/Reachability.h"
#include "platform/SingleInstance.h"
#include "platform/SystemAppearance.h"
#include "platform/UserDefaults.h"
#include "platform/WindowSystem.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QWidget>
#include <csignal>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

using namespace platform;

TEST(Desktop, ClosesTheClientsFoldersToOtherUsers) {
    constexpr auto owner = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    for (const QString& folder : {paths::clientApplicationSupport(), paths::preferences(), paths::caches()}) {
        ASSERT_TRUE(QDir().mkpath(folder));
        // Opens the folder to others on purpose, so that makePrivate() has something to take away
        // even if the folder was just made.
        QFile::setPermissions(folder, owner | QFile::ReadOther | QFile::ExeOther);
        paths::makePrivate();
        // Qt also reports the rights of the current user, which here repeat those of the owner, so
        // they are masked out before the comparison.
        EXPECT_EQ(QFileInfo(folder).permissions() & ~(QFile::ReadUser | QFile::WriteUser | QFile::ExeUser),
                  owner);
    }
}

TEST(Desktop, IdentifiesTheMachineWithoutTellingItsName) {
    const auto identifier = machineIdentifier();
    static const QRegularExpression form(u"^[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}$"_s);
    EXPECT_TRUE(form.match(identifier).hasMatch()) << identifier.toStdString();
    // A second call has to give the same value, so an identifier made up anew each time would
    // fail.
    EXPECT_EQ(identifier, machineIdentifier());
}

TEST(Desktop, AlwaysKnowsWhetherThereIsANetwork) {
    const auto network = Reachability::instance().network();
    EXPECT_TRUE(network == Reachability::Network::none || network == Reachability::Network::broadband);
}

TEST(Desktop, FollowsTheColourSchemeOfThePortal) {
    auto& appearance = SystemAppearance::instance();
    QSignalSpy changes(&appearance, &SystemAppearance::changed);
    // A connection of its own makes the signals come from another bus client, as those of a real
    // portal do.
    auto bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, u"portal"_s);
    ASSERT_TRUE(bus.registerService(u"org.freedesktop.portal.Desktop"_s));
    QCoreApplication::processEvents(); // the new owner of the name has to be known first
    const auto announce = [&](uint scheme) {
        auto signal = QDBusMessage::createSignal(u"/org/freedesktop/portal/desktop"_s,
                                                 u"org.freedesktop.portal.Settings"_s, u"SettingChanged"_s);
        // The arguments are a namespace, a key and the value wrapped in a variant. Value 1 has to
        // turn the appearance dark and 2 light again.
        signal << u"org.freedesktop.appearance"_s << u"color-scheme"_s
               << QVariant::fromValue(QDBusVariant(scheme));
        bus.send(signal);
    };
    announce(1);
    ASSERT_TRUE(changes.wait());
    EXPECT_TRUE(appearance.isDark());
    announce(2);
    ASSERT_TRUE(changes.wait());
    EXPECT_FALSE(appearance.isDark());
    appearance.setOverride(true);
    EXPECT_TRUE(appearance.isDark());
    // An empty override hands the decision back to the portal, whose last word was 2, so the
    // appearance is light again.
    appearance.setOverride({});
    EXPECT_FALSE(appearance.isDark());
}

TEST(Desktop, TakesTheInputMethodAlongToX11) {
    struct Case {
        const char *platform, *ofX11, *ofQt, *expected;
    };
    const char* const names[] = {"QT_QPA_PLATFORM", "XMODIFIERS", "QT_IM_MODULE"};
    // qgetenv() gives a null array for an unset variable and an empty one for a variable set to
    // nothing. The last loop needs this difference to restore both kinds.
    const QByteArray before[] = {qgetenv(names[0]), qgetenv(names[1]), qgetenv(names[2])};
    // An empty string stands for an unset variable. From "@x=1@im=ibus@y=2" only the part after
    // "@im=" up to the next "@" counts, which is ibus. "none" and an empty name give no input
    // method, a QT_IM_MODULE that is already set wins over XMODIFIERS, and a platform chosen
    // beforehand leaves everything as it was.
    for (const auto& [platform, ofX11, ofQt, expected] :
         {Case{"", "@im=fcitx", "", "fcitx"}, Case{"", "@x=1@im=ibus@y=2", "", "ibus"},
          Case{"", "@im=fcitx", "ibus", "ibus"}, Case{"", "@im=none", "", ""}, Case{"", "@im=", "", ""},
          Case{"", "", "", ""}, Case{"wayland", "@im=fcitx", "", ""}}) {
        const char* const values[] = {platform, ofX11, ofQt};
        for (int i = 0; i < 3; ++i)
            *values[i] ? qputenv(names[i], values[i]) : qunsetenv(names[i]);
        chooseWindowSystem();
        EXPECT_EQ(qgetenv("QT_IM_MODULE"), expected) << ofX11 << " " << ofQt;
        EXPECT_EQ(qgetenv("QT_QPA_PLATFORM"), *platform ? platform : "xcb");
    }
    for (int i = 0; i < 3; ++i)
        before[i].isNull() ? qunsetenv(names[i]) : qputenv(names[i], before[i]);
}

TEST(Desktop, ASignalEndsTheApplicationWhateverItsWindowsSay) {
    struct Stubborn : QWidget {
        void closeEvent(QCloseEvent* event) override { event->ignore(); }
    } window;
    window.show();
    QSignalSpy ending(&ApplicationLifecycle::instance(), &ApplicationLifecycle::willTerminate);
    // A timer of 0 ms fires only once exec() runs, so the signals meet a running event loop.
    QTimer::singleShot(0, qApp, [] {
        raise(SIGTERM);
        raise(SIGTERM); // as `timeout` and some log-outs do it
    });
    // Ends a run that hangs, with a code that fails the check below. The window is the timer's
    // context, so the timer cannot outlast this test.
    QTimer::singleShot(30'000, &window, [] { QCoreApplication::exit(1); });
    EXPECT_EQ(QCoreApplication::exec(), 0);
    EXPECT_EQ(ending.count(), 1);
}

TEST(Desktop, HandsTheFilesOfASecondStartToTheFirst) {
    SingleInstance first;
    ASSERT_TRUE(first.claim({}));
    QSignalSpy opened(&first, &SingleInstance::openRequested);
    QSignalSpy activated(&first, &SingleInstance::activated);

    const auto secondStart = [](const QStringList& files) {
        QProcess process;
        // The first instance lives in this thread and answers through its event loop. Blocking in
        // waitForFinished() would keep it from answering the second start.
        QEventLoop waiting;
        QObject::connect(&process, &QProcess::finished, &waiting, &QEventLoop::quit);
        process.start(QStringLiteral(SECOND_START), files);
        waiting.exec();
        return process.exitCode();
    };
    // A space, "#" and "%" would change if the path were taken for a URL or encoded on the way,
    // and the real URL must not be turned into a path.
    const QStringList files{u"/tmp/a b#1%.mp3"_s, u"http://127.0.0.1/x.mp3"_s};
    EXPECT_EQ(secondStart(files), 10);
    ASSERT_EQ(opened.size(), 1);
    EXPECT_EQ(opened[0][0].toStringList(), files);
    // Without files the second start only brings the first to the front, so activated comes
    // instead of openRequested.
    EXPECT_EQ(secondStart({}), 10);
    EXPECT_EQ(activated.size(), 1);
    QSignalSpy action(&first, &SingleInstance::actionRequested);
    EXPECT_EQ(secondStart({u"--action"_s, u"playNext"_s}), 10);
    ASSERT_EQ(action.size(), 1);
    EXPECT_EQ(action[0][0].toString(), u"playNext"_s);
    QDBusConnection::sessionBus().unregisterService(paths::bundleIdentifier());
}

TEST(Desktop, LeavesTheFilesToASecondClientThatDidNotGetAnAnswer) {
    SingleInstance first;
    ASSERT_TRUE(first.claim({}));
    QSignalSpy opened(&first, &SingleInstance::openRequested);
    QProcess second;
    second.start(QStringLiteral(SECOND_START), {u"/tmp/a.mp3"_s});
    ASSERT_TRUE(second.waitForReadyRead()); // the first stands still until this one has given up on it
    // Now the events run again and the late request reaches the first instance, which must drop it
    // because the second one has kept its files.
    QTest::qWait(100);
    EXPECT_TRUE(opened.isEmpty());
    second.terminate();
    EXPECT_TRUE(second.waitForFinished());
    QDBusConnection::sessionBus().unregisterService(paths::bundleIdentifier());
}

TEST(Desktop, TakesTheNameOfAClientThatIsEnding) {
    auto ending = QDBusConnection::connectToBus(QDBusConnection::SessionBus, u"ending"_s);
    ASSERT_TRUE(ending.registerService(paths::bundleIdentifier())); // answers no call any more
    SingleInstance next;
    EXPECT_TRUE(next.claim({}));
    // claim() succeeded while the name was still taken. Once the old owner lets go, the name has
    // to pass to this process's own connection.
    ending.unregisterService(paths::bundleIdentifier());
    const auto bus = QDBusConnection::sessionBus();
    EXPECT_TRUE(QTest::qWaitFor([&] {
        return bus.interface()->serviceOwner(paths::bundleIdentifier()).value() == bus.baseService();
    }));
    bus.interface()->unregisterService(paths::bundleIdentifier());
}

TEST(Desktop, RunsOnceWithoutASessionBusToo) {
    paths::makePrivate();
    auto environment = QProcessEnvironment::systemEnvironment();
    // Only the two child processes get the useless address; this process keeps its bus.
    environment.insert(u"DBUS_SESSION_BUS_ADDRESS"_s, u"unix:path=/nowhere"_s);
    QProcess first, second;
    for (QProcess* const process : {&first, &second})
        process->setProcessEnvironment(environment);
    first.start(QStringLiteral(SECOND_START), QStringList());
    // The first one's output shows that it is up. Started earlier, the second might win the race
    // and not exit with 10.
    ASSERT_TRUE(first.waitForReadyRead());
    second.start(QStringLiteral(SECOND_START), QStringList());
    ASSERT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 10);
    EXPECT_FALSE(second.readAllStandardError().isEmpty());
    first.terminate();
    EXPECT_TRUE(first.waitForFinished());
}

TEST(Desktop, SavesWhenItIsTerminatedOrItsDisplayGoes) {
    // Without arguments the process is ended from here by SIGTERM; with --exit it has to end by
    // itself.
    for (const QStringList& arguments : {QStringList(), QStringList(u"--exit"_s)}) {
        QProcess process;
        process.start(QStringLiteral(SECOND_START), arguments);
        ASSERT_TRUE(process.waitForReadyRead());
        if (arguments.isEmpty())
            process.terminate();
        ASSERT_TRUE(process.waitForFinished());
        EXPECT_EQ(process.exitStatus(), QProcess::NormalExit);
        const UserDefaults saved(paths::preferences() + u"/defaults.cbor"_s);
        // The arguments are part of the saved list, so the second round expects "words", "--exit"
        // and cannot pass on what the first round left in the file.
        EXPECT_EQ(saved.value(u"last"_s).toStringList(), QStringList(u"words"_s) + arguments);
    }
}
