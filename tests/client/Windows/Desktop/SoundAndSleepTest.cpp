/*
 * Checks when music keeps the machine awake and when a change of sound output pauses it. A
 * pretended screen saver on the session bus writes down the calls it gets, and null sinks on the
 * real sound server stand for devices. Songs play on a pretended engine: the player changes state
 * when the test lets the engine speak. Bus and server answer later, so results are waited for.
 */
#include "../../Features/Player/Service/PlayerFixture.h"
#include "Desktop/AudioDeviceDetectorSupport.h"
#include "Desktop/SleepPrevention.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Statistics/ZKAnalytics.h"

#include <QDBusConnection>
#include <QDBusContext>
#include <QProcess>

using namespace testing;
using Monitor = platform::AudioOutputMonitor;

namespace {

class ScreenSaver : public QObject, public QDBusContext {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.ScreenSaver")
public:
    ScreenSaver() {
        bus_.registerObject("/org/freedesktop/ScreenSaver", this, QDBusConnection::ExportAllSlots);
        // Fails if something else on the bus already has the name, in which case the calls would
        // go there.
        EXPECT_TRUE(bus_.registerService("org.freedesktop.ScreenSaver"));
    }
    // Must give the same name as connectToBus. It frees the service for the next test's screen
    // saver.
    ~ScreenSaver() override { QDBusConnection::disconnectFromBus("screen saver"); }

    QStringList calls;
    bool refuses = false;

public slots:
    uint Inhibit(const QString&, const QString& reason) {
        calls << "inhibit " + reason;
        // Once an error is sent, the 77 returned below is ignored and the caller gets no cookie.
        if (refuses)
            sendErrorReply(QDBusError::AccessDenied);
        return 77;
    }
    void UnInhibit(uint cookie) { calls << QString("allow %1").arg(cookie); }

private:
    // A connection of its own makes the calls cross the bus, as they would to another program.
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "screen saver");
};

struct Errors : ZKAnalyticsSink {
    QStringList actions;
    // Keys that are missing give empty maps and an empty text, so events without an action are
    // passed over.
    void take(const QVariantMap& event) override {
        if (const QString text = QVariant(event).toMap()["properties"].toMap()["action"].toString();
            !text.isEmpty())
            actions << text;
    }
};

struct SleepTest : PlayerFixture {
    const QString inhibited = "inhibit Pelora Music is playing.";
    ScreenSaver screenSaver;

    SleepTest() {
        SleepPrevention::setUp();
        // Set for each test, as one of them turns it off.
        LQGlobalConfiguration::setPreventSleepWhenPlaying(true);
        player.playWithSongIds({"1001"}, "mainlist");
    }
    // Asking isn't enough: the player counts as paused when the engine says so.
    void pause() {
        player.pause();
        engine->say(tonvale::player_message::paused);
    }
    ~SleepTest() override {
        pause();
        SleepPrevention::checkStatusForSleep();
        // Or else the next test hears of it.
        EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.endsWith("allow 77"); }));
    }
};

} // namespace

TEST_F(SleepTest, IsPreventedOnceWhileASongPlays) {
    playing();
    // Hearing again that it plays must not inhibit a second time, or one cookie would be left
    // over.
    engine->say(tonvale::player_message::playing);
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.size() == 1; }));
    pause();
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.size() == 2; }));
    QTest::qWait(50);
    EXPECT_THAT(screenSaver.calls, ElementsAre(inhibited, "allow 77"));
}

TEST_F(SleepTest, TheSettingActsAtOnce) {
    playing();
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.size() == 1; }));
    // The song plays on, so the release comes from the setting alone.
    LQGlobalConfiguration::setPreventSleepWhenPlaying(false);
    SleepPrevention::checkStatusForSleep();
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.size() == 2; }));
    EXPECT_THAT(screenSaver.calls, ElementsAre(inhibited, "allow 77"));
}

TEST_F(SleepTest, ARefusalIsReportedAndTriedAgain) {
    const auto errors = std::make_shared<Errors>();
    ZKAnalytics::getInstance().setSink(errors);
    screenSaver.refuses = true;
    playing();
    EXPECT_TRUE(QTest::qWaitFor([&] { return errors->actions.contains("prevent"); }));
    // What counts is one more call from here on, however many were refused before.
    const auto before = screenSaver.calls.size();
    screenSaver.refuses = false;
    player.pause();
    // Each request must have reached the engine before its answer is given, so that pause and
    // resume are not mixed up.
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("pause"); }));
    engine->say(tonvale::player_message::paused);
    player.play();
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("resume"); }));
    engine->say(tonvale::player_message::playing);
    EXPECT_TRUE(QTest::qWaitFor([&] { return screenSaver.calls.size() == before + 1; }));
    // The analytics are shared and would keep this sink for later tests.
    ZKAnalytics::getInstance().setSink(nullptr);
}

TEST(SoundOutput, TheMusicPausesWhenItWouldComeOutOfTheSpeaker) {
    using enum Monitor::Output;
    // pauses has one answer for each output in turn. Leaving Bluetooth pauses whatever the
    // setting, while headphones to speaker needs it. Other neither pauses nor is remembered: after
    // Bluetooth, Other, Speaker the pause comes at the third, as if straight from Bluetooth.
    const struct {
        std::vector<Monitor::Output> outputs;
        bool setting;
        std::vector<bool> pauses;
    } cases[] = {
        {{Headphones, Speaker}, true, {false, true}},
        {{Headphones, Speaker}, false, {false, false}},
        {{Speaker, Headphones}, true, {false, false}},
        {{Bluetooth, Speaker}, false, {false, true}},
        {{Bluetooth, Headphones}, false, {false, true}},
        {{Bluetooth, Bluetooth}, true, {false, false}},
        {{Bluetooth, Other, Speaker, Speaker}, false, {false, false, true, false}},
        {{Headphones, Other, Speaker}, true, {false, false, true}},
        {{Speaker}, true, {false}}, // the start is no change
    };
    for (const auto& [outputs, setting, pauses] : cases) {
        // New for each case, since the rules remember the last output.
        OutputKindRules rules;
        std::vector<bool> paused;
        for (const auto output : outputs)
            paused.push_back(rules.shouldPause(output, setting));
        EXPECT_EQ(paused, pauses) << PrintToString(outputs);
    }
}

struct SoundOutputTest : PlayerFixture {
    static void pactl(const QStringList& arguments) {
        EXPECT_EQ(QProcess::execute("pactl", arguments), 0) << arguments.join(' ').toStdString();
    }
};

TEST_F(SoundOutputTest, PausesWhenTheServerTurnsFromBluetoothToTheMachine) {
    for (const QString name : {"bluetooth", "pci"})
        pactl({"load-module", "module-null-sink", "sink_name=" + name, "sink_properties=device.bus=" + name});
    // Set before the detector exists, so that Bluetooth is where it starts.
    pactl({"set-default-sink", "bluetooth"});
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    AudioDeviceDetectorSupport detector;
    QSignalSpy outputs(detector.findChild<Monitor*>(), &Monitor::outputChanged);
    // The first report is the start and pauses nothing. Without waiting for it, the switch to pci
    // could be taken for the start.
    ASSERT_TRUE(outputs.wait());
    EXPECT_FALSE(engine->calls.contains("pause"));
    pactl({"set-default-sink", "pci"});
    EXPECT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("pause"); }));
    // Given by name, this unloads both sinks.
    pactl({"unload-module", "module-null-sink"});
}

#include "SoundAndSleepTest.moc"
