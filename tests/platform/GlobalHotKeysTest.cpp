/*
 * Tests global hot keys along both ways they can be had: grabbed from the X11 display, or asked
 * for from a desktop portal over D-Bus. OtherApplication owns a focused X11 window and fakes key
 * strokes, so a test sees whether a stroke reached the hot key or the window. ShortcutsPortal
 * plays the portal on its own thread and bus connection, with delays, refusals and deaths that a
 * test can order. grabOnWayland() picks the portal way by setting WAYLAND_DISPLAY during the call.
 * Results arrive through the event loop, so the tests wait with qWaitFor() instead of checking at
 * once.
 */
#include "platform/GlobalHotKeys.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDir>
#include <QStandardPaths>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QVariantMap>

#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <memory>
#include <mutex>
#include <xcb/xcb.h>
#include <xcb/xtest.h>

using platform::grabGlobalHotKey;

namespace {

// X11 key codes name places on the keyboard, not letters. q and a are what the usual layout has at
// 24 and 38, until exchange() swaps them.
constexpr xcb_keycode_t control = 37, alt = 64, super = 133, numLock = 77, right = 114, q = 24, a = 38;

// Another application, which has the keyboard, and the hands on it.
class OtherApplication {
public:
    // The display refuses the focus to a window that is not viewable yet, so the constructor waits
    // for a first event, normally the exposure, before it sets the focus.
    OtherApplication() {
        const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(x11_)).data;
        window_ = xcb_generate_id(x11_);
        const uint32_t events = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_EXPOSURE;
        xcb_create_window(x11_, XCB_COPY_FROM_PARENT, window_, screen->root, 0, 0, 100, 100, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
        xcb_map_window(x11_, window_);
        xcb_flush(x11_);
        while (!std::unique_ptr<xcb_generic_event_t, decltype(&std::free)>(xcb_wait_for_event(x11_),
                                                                           &std::free)) {
        }
        xcb_set_input_focus(x11_, XCB_INPUT_FOCUS_PARENT, window_, XCB_CURRENT_TIME);
        settle();
    }
    ~OtherApplication() { xcb_disconnect(x11_); }

    void press(xcb_keycode_t key) { fake(XCB_KEY_PRESS, key); }
    void release(xcb_keycode_t key) { fake(XCB_KEY_RELEASE, key); }
    // Keys go down in the given order, so modifiers have to come first to be held when the last
    // key is pressed. They are also let go first.
    void tap(std::initializer_list<xcb_keycode_t> keys) {
        for (const auto key : keys)
            press(key);
        for (const auto key : keys)
            release(key);
    }

    // Each key gets what the other one gave.
    void exchange(xcb_keycode_t one, xcb_keycode_t other) {
        const auto symbolsOf = [this](xcb_keycode_t key) {
            return std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)>(
                xcb_get_keyboard_mapping_reply(x11_, xcb_get_keyboard_mapping(x11_, key, 1), nullptr),
                &std::free);
        };
        // Both mappings have to be read before either is written, or the second key would get its
        // own symbols back.
        const auto ofOne = symbolsOf(one), ofOther = symbolsOf(other);
        for (const auto& [key, symbols] : {std::pair(one, ofOther.get()), {other, ofOne.get()}})
            xcb_change_keyboard_mapping(x11_, 1, key, symbols->keysyms_per_keycode,
                                        xcb_get_keyboard_mapping_keysyms(symbols));
        settle();
    }

    // How often it got this key since the last question.
    int got(xcb_keycode_t key) {
        // Events reach the connection in order with replies, so after this round trip the strokes
        // made so far are in the queue.
        settle();
        int count = 0;
        // Empties the whole queue: presses of other keys are thrown away too, and a later question
        // about them gives 0.
        while (xcb_generic_event_t* const event = xcb_poll_for_event(x11_)) {
            // The top bit only marks events that another client sent, so it is masked out before
            // the type is compared.
            count += (event->response_type & 0x7f) == XCB_KEY_PRESS &&
                     reinterpret_cast<xcb_key_press_event_t*>(event)->detail == key;
            std::free(event);
        }
        return count;
    }

private:
    void fake(uint8_t type, xcb_keycode_t key) {
        xcb_test_fake_input(x11_, type, key, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
        settle();
    }
    // The display has done all that it was asked.
    void settle() { std::free(xcb_get_input_focus_reply(x11_, xcb_get_input_focus(x11_), nullptr)); }

    xcb_connection_t* const x11_ = xcb_connect(nullptr, nullptr);
    xcb_window_t window_;
};

// One object serves all sessions, as it is registered under each session's path. The path of the
// call tells which session is meant.
class ShortcutsSession : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Session")
public slots:
    void Close(const QDBusMessage& call) {
        call.setDelayedReply(true);
        // The session stays for another 100 ms, so a client that asks for the same path too soon
        // finds it taken. The call is captured by value because the reply goes out after this
        // method has returned.
        QTimer::singleShot(100, this, [call] {
            QDBusConnection bus("portal");
            bus.unregisterObject(call.path());
            bus.send(call.createReply());
        });
    }
};

// What a Wayland desktop offers instead: it keeps the keys under the session's name.
// Takes its time, as real ones do, on a thread of its own.
class ShortcutsPortal : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.GlobalShortcuts")
    Q_PROPERTY(uint version MEMBER version_ CONSTANT)
public:
    // Of the next sessions. One that a portal left behind when it died is in the way of the next one's.
    static inline std::atomic<int> refusals = 0;

    // Some desktops take the keys with the session, others when they are bound, and show their settings.
    explicit ShortcutsPortal(bool takesKeysAtOnce) : takesKeysAtOnce_(takesKeysAtOnce) {
        // The object is registered before start() takes the service name, so whoever sees the name
        // appear finds something to call.
        bus_.registerObject(path_, this,
                            QDBusConnection::ExportAllSlots | QDBusConnection::ExportAllProperties);
        start();
        // sessions_ is a plain member, not a child object, so moving the portal to the thread
        // would leave it behind.
        sessions_.moveToThread(&thread_);
        moveToThread(&thread_);
        thread_.start();
    }
    // The thread has to stop before the members go, as its timers and calls use them. Dropping the
    // named connection here and bus_ with the members closes the connection, and the bus then
    // reports the portal's name as lost.
    ~ShortcutsPortal() override {
        bus_.unregisterObject(path_, QDBusConnection::UnregisterTree);
        thread_.quit();
        thread_.wait();
        // A portal that had begun a session makes the next one refuse once; otherwise refusals
        // goes back to 0, whatever a test had set.
        refusals = !session_.isEmpty();
        QDBusConnection::disconnectFromBus("portal");
    }

    // Also called on its own, to bring the name back after ListShortcuts() has given it up.
    void start() { bus_.registerService("org.freedesktop.portal.Desktop"); }

    // As the desktop's part does when it dies.
    void forgetKeys() {
        // Only the keys go: the session's object and the portal's name stay, so the client cannot
        // notice the loss from these.
        const std::lock_guard lock(mutex_);
        keys_.clear();
    }

    void dieWhenKeysAreListed() { diesOfLists_ = true; }

    // Nothing is answered before.
    void startSlowly(unsigned long milliseconds) {
        // Queued, so the sleep happens on the portal's thread and calls that arrive meanwhile wait
        // behind it. The name is already on the bus by then.
        QMetaObject::invokeMethod(
            this, [=] { QThread::msleep(milliseconds); }, Qt::QueuedConnection);
    }

    // Of the session that there is now.
    QStringList keys() {
        // Tests call this from their own thread while the portal's thread may be writing.
        const std::lock_guard lock(mutex_);
        QStringList keys;
        // Close() removes the session's object but not its entry in keys_, so the object decides
        // whether the session still exists.
        if (!bus_.objectRegisteredAt(session_) || !keys_.contains(session_))
            return keys;
        // The list is kept as the raw D-Bus argument, an array of structures with an id and a
        // property map, and is unpacked only here.
        const auto shortcuts = keys_[session_].value<QDBusArgument>();
        for (shortcuts.beginArray(); !shortcuts.atEnd();) {
            QString id;
            QVariantMap properties;
            shortcuts.beginStructure();
            shortcuts >> id >> properties;
            shortcuts.endStructure();
            // Gives entries such as "ALT+l like": the id, then the purpose passed to the grab.
            keys << id + ' ' + properties["description"].toString();
        }
        return keys;
    }

    int timesBound() {
        const std::lock_guard lock(mutex_);
        return timesBound_;
    }

    // Sends what a desktop sends when a key goes down or up: the signal named by what, for the
    // current session, with a time of 0 and no options.
    void tell(const QString& what, const QString& id) {
        auto signal = QDBusMessage::createSignal(path_, "org.freedesktop.portal.GlobalShortcuts", what);
        signal << QVariant::fromValue(QDBusObjectPath(session_)) << id << qulonglong(0) << QVariantMap();
        bus_.send(signal);
    }

public slots:
    void CreateSession(const QVariantMap& options) {
        // The answer comes 50 ms after the call, which leaves a test time to drop its keys or the
        // portal before the session has begun.
        QTimer::singleShot(50, this, [this, options] {
            const std::lock_guard lock(mutex_);
            // A refused request leaves session_ as it was and registers nothing, so keys() cannot
            // mistake it for a session.
            if (refusals > 0) {
                --refusals;
                return answer(options, 2, {});
            }
            session_ = ownPath("session", options["session_handle_token"]);
            // Fails while an earlier session with the same token still holds the path, and the
            // client is then answered with 2.
            const bool isFree = bus_.registerObject(session_, &sessions_, QDBusConnection::ExportAllSlots);
            if (takesKeysAtOnce_)
                keys_[session_] = options["shortcuts"];
            answer(options, isFree ? 0 : 2, {{"session_handle", session_}});
        });
    }
    void ListShortcuts(const QDBusObjectPath& session, const QVariantMap& options, const QDBusMessage& call) {
        const std::lock_guard lock(mutex_);
        if (diesOfLists_) {
            // Gives up the name and then sends the error that a caller gets when its partner
            // vanishes. The delayed reply keeps Qt from adding a normal one.
            bus_.unregisterService("org.freedesktop.portal.Desktop");
            call.setDelayedReply(true);
            bus_.send(call.createErrorReply(QDBusError::NoReply, {}));
            return;
        }
        QVariantMap results;
        // A session without keys is still answered with 0, only without a "shortcuts" entry.
        if (keys_.contains(session.path()))
            results["shortcuts"] = keys_[session.path()];
        answer(options, 0, results);
    }
    // Every call is counted, but the keys are taken only if they did not come with the session.
    // The second argument is the list of shortcuts.
    void BindShortcuts(const QDBusMessage& call) {
        const std::lock_guard lock(mutex_);
        ++timesBound_;
        if (!takesKeysAtOnce_)
            keys_[session_] = call.arguments()[1];
    }

private:
    // Builds the path that the client can work out beforehand from its own bus name and token:
    // with sender ":1.42" and token "x", a session is at
    // /org/freedesktop/portal/desktop/session/1_42/x. The client is taken to use this process's
    // session bus connection.
    QString ownPath(const QString& kind, const QVariant& name) const {
        const QString sender = QDBusConnection::sessionBus().baseService().mid(1).replace('.', '_');
        return path_ + '/' + kind + '/' + sender + '/' + name.toString();
    }
    // Results do not come as the method's return value but as a Response signal on a request path,
    // made from the token in the options.
    void answer(const QVariantMap& options, uint response, const QVariantMap& results) {
        auto signal = QDBusMessage::createSignal(ownPath("request", options["handle_token"]),
                                                 "org.freedesktop.portal.Request", "Response");
        signal << response << results;
        bus_.send(signal);
    }

    const QString path_ = "/org/freedesktop/portal/desktop";
    const uint version_ = 1;
    const bool takesKeysAtOnce_;
    // Set by the test's thread and read by the portal's, without the mutex.
    std::atomic<bool> diesOfLists_ = false;
    ShortcutsSession sessions_;
    std::mutex mutex_;
    // Path of the session begun last. It stays after the session is closed, which is why keys()
    // also looks for the object.
    QString session_;
    QVariantMap keys_; // by session, as they came
    int timesBound_ = 0;
    QThread thread_;
    // Separate from the connection that sessionBus() gives, so calls really cross the bus and the
    // portal can vanish while the client stays connected.
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "portal");
};

// The variable is there only during the call, because that is when the way is chosen. Later grabs
// without this helper go to X11 again.
std::unique_ptr<platform::GlobalHotKey> grabOnWayland(
    QKeyCombination keys, const QString& purpose, std::function<void()> released = [] {}) {
    qputenv("WAYLAND_DISPLAY", "wayland-0");
    auto key = grabGlobalHotKey(keys, purpose, std::move(released));
    qunsetenv("WAYLAND_DISPLAY");
    return key;
}

} // namespace

TEST(GlobalHotKeys, ActOnceWhenLetGoWhateverHasTheKeyboard) {
    OtherApplication other;
    int next = 0;
    const QKeyCombination keys(Qt::ControlModifier | Qt::MetaModifier, Qt::Key_Right);
    auto hotKey = grabGlobalHotKey(keys, "next", [&] { ++next; });
    ASSERT_TRUE(hotKey);

    for (const auto key : {control, super, right})
        other.press(key);
    QTest::qWait(1000); // the display repeats held keys after 660 ms
    // Repeats that came while the keys were held must not count; the action belongs to letting go.
    EXPECT_EQ(next, 0);
    for (const auto key : {control, super, right})
        other.release(key);
    EXPECT_TRUE(QTest::qWaitFor([&] { return next == 1; }));

    // Num Lock counts as a modifier in X11, so the hot key has to work with it on as well. The
    // second tap turns it off again.
    other.tap({numLock});
    other.tap({control, super, right});
    other.tap({numLock});
    EXPECT_TRUE(QTest::qWaitFor([&] { return next == 2; }));
    // The window saw none of the strokes so far, not even the repeats: the hot key kept them to
    // itself.
    EXPECT_EQ(other.got(right), 0);
    other.tap({control, right}); // one modifier less
    EXPECT_EQ(other.got(right), 1);

    hotKey.reset();
    other.tap({control, super, right});
    // Gives a wrongly delivered action time to arrive before the count is checked.
    QTest::qWait(50);
    EXPECT_EQ(next, 2);
    EXPECT_EQ(other.got(right), 1);
}

TEST(GlobalHotKeys, KeepTheirLettersWhenTheLayoutChanges) {
    OtherApplication other;
    int next = 0;
    const auto hotKey =
        grabGlobalHotKey(Qt::ControlModifier | Qt::AltModifier | Qt::Key_A, "next", [&] { ++next; });
    ASSERT_TRUE(hotKey);
    other.exchange(a, q);
    // The news of the changed layout takes a while to arrive, so the stroke is repeated until the
    // hot key has moved to the place that now gives A.
    EXPECT_TRUE(QTest::qWaitFor([&] {
        other.tap({control, alt, q});
        return next > 0;
    }));
    // Empties the queue, so that the next question covers only the stroke below.
    other.got(a);
    // This place now gives Q. The old grab has to be gone, so the stroke reaches the window.
    other.tap({control, alt, a});
    EXPECT_EQ(other.got(a), 1);
    // The mapping belongs to the display and outlasts this connection, so it is put back for the
    // other tests.
    other.exchange(a, q);
}

TEST(GlobalHotKeys, AreRefusedWhenTakenOrNotOnTheKeyboard) {
    const QKeyCombination keys(Qt::ControlModifier | Qt::AltModifier, Qt::Key_A);
    const auto first = grabGlobalHotKey(keys, "next", [] {});
    EXPECT_TRUE(first);
    EXPECT_FALSE(grabGlobalHotKey(keys, "next", [] {}));
    // In an X11 grab, key code 0 means any key. A key that is not found must therefore be refused,
    // or Ctrl with every key would be taken.
    EXPECT_FALSE(grabGlobalHotKey(Qt::ControlModifier | Qt::Key_unknown, "next", [] {}));
    OtherApplication other;
    other.tap({control, a}); // no key stands for all of them
    EXPECT_EQ(other.got(a), 1);

    // Somebody else's, whatever its locks.
    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    // Takes Shift+A only with Caps Lock on. The grab below still has to fail, since the hot key is
    // to work whatever the locks are and one of its variants is gone.
    xcb_grab_key(x11, 0, root, XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_LOCK, a, XCB_GRAB_MODE_ASYNC,
                 XCB_GRAB_MODE_ASYNC);
    // Waits until the display has carried out the grab, as the next one comes over another
    // connection and could overtake it.
    std::free(xcb_get_input_focus_reply(x11, xcb_get_input_focus(x11), nullptr));
    EXPECT_FALSE(grabGlobalHotKey(Qt::ShiftModifier | Qt::Key_A, "next", [] {}));
    xcb_disconnect(x11);
    // The display frees the grabs of a closed connection in its own time, so the attempt is
    // repeated.
    EXPECT_TRUE(QTest::qWaitFor(
        [] { return grabGlobalHotKey(Qt::ShiftModifier | Qt::Key_A, "next", [] {}) != nullptr; }));
}

TEST(GlobalHotKeys, AreAskedForOnWayland) {
    const QString right = "CTRL+LOGO+Right", l = "ALT+l";
    for (const bool takesKeysAtOnce : {true, false}) {
        SCOPED_TRACE(takesKeysAtOnce);
        ShortcutsPortal portal(takesKeysAtOnce);
        int next = 0, like = 0;
        const auto grab = [&] {
            // Braces evaluate from left to right, so "next" is asked for before "like", and the
            // comparison with both relies on that order.
            return std::pair{grabOnWayland(Qt::ControlModifier | Qt::MetaModifier | Qt::Key_Right, "next",
                                           [&] { ++next; }),
                             grabOnWayland(Qt::AltModifier | Qt::Key_L, "like", [&] { ++like; })};
        };
        const QStringList both{right + " next", l + " like"};
        {
            const auto keys = grab();
            EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys() == both; }));
        }
        EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys().isEmpty(); }));
        {
            const auto keys = grab();
            QTest::qWait(20);
        } // before the session has begun
        // At this point the keys would be missing anyway, since the session needs 50 ms. The pause
        // lets it begin, so that the next check sees whether it is closed again.
        QTest::qWait(100);
        EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys().isEmpty(); }));
        auto [first, second] = grab(); // known by now
        EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys() == both; }));

        // Two activations followed by one deactivation are a single stroke, so next becomes 1 and
        // not 2.
        for (const auto* const what : {"Activated", "Activated", "Deactivated"}) // held, so it repeats
            portal.tell(what, right);
        EXPECT_TRUE(QTest::qWaitFor([&] { return next == 1; }));
        portal.tell("Activated", right); // not a word when it is let go
        portal.tell("Activated", l);
        // Neither key is reported as let go, and both still have to act: next goes from 1 to 2 and
        // like from 0 to 1.
        EXPECT_TRUE(QTest::qWaitFor([&] { return like == 1; }));
        EXPECT_EQ(next, 2);

        first.reset();
        EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys() == QStringList(l + " like"); }));
        // Where binding hands over the keys, the first grab needs one call and the smaller set
        // another. So the grab in between has to make do with the keys that the portal kept under
        // the same session path.
        EXPECT_EQ(portal.timesBound(), takesKeysAtOnce ? 0 : 2);
    }
}

// At a log-in everything starts at once, and takes its time.
TEST(GlobalHotKeys, WaitForAPortalThatIsOnlyStarting) {
    // The name appears at once, but nothing is answered for 1.5 s, which a client must not take
    // for a refusal.
    ShortcutsPortal portal(true);
    portal.startSlowly(1500);
    const auto hotKey = grabOnWayland(Qt::AltModifier | Qt::Key_L, "like");
    EXPECT_TRUE(QTest::qWaitFor([&] { return portal.keys() == QStringList("ALT+l like"); }));
}

TEST(GlobalHotKeys, GoToTheNextPortalWheneverTheLastOneDied) {
    const auto hotKey = grabOnWayland(Qt::AltModifier | Qt::Key_L, "like");
    // The session begins 50 ms after it is asked for, so the portal dies before that, around it
    // and well after it. One hot key lives through all rounds and has to follow each new portal,
    // including one that refuses once because of a session left behind.
    for (const int moment : {0, 30, 60, 200}) {
        {
            ShortcutsPortal portal(false);
            QTest::qWait(moment);
        }
        ShortcutsPortal next(false);
        EXPECT_TRUE(QTest::qWaitFor([&] { return next.keys() == QStringList("ALT+l like"); })) << moment;
    }
}

TEST(GlobalHotKeys, ComeBackWhenTheDesktopsPartOfThePortalHasDied) {
    const QString part = "org.freedesktop.impl.portal.desktop.test";
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    desktop.registerService(part);
    ShortcutsPortal portal(true);
    const auto hotKey = grabOnWayland(Qt::AltModifier | Qt::Key_L, "like");
    const auto isThere = [&] { return portal.keys() == QStringList("ALT+l like"); };
    ASSERT_TRUE(QTest::qWaitFor(isThere));
    QTest::qWait(100); // it has been told so
    portal.forgetKeys();
    // Registering first changes nothing in the first round, as the name is still held; in the
    // second it brings the name back so that it can be lost again.
    const auto die = [&] {
        desktop.registerService(part);
        desktop.unregisterService(part);
        return QTest::qWaitFor(isThere);
    };
    EXPECT_TRUE(die() || die()) << "on a crowded machine it may not have been told yet";
}

TEST(GlobalHotKeys, DoNotStartAPortalForEverThatDiesWhenTheyAreListed) {
    // The bus starts one whenever it is called.
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const QString folder = data + "/dbus-1/services/", called = data + "/called";
    ASSERT_TRUE(QDir().mkpath(folder));
    QFile file(folder + "org.freedesktop.portal.Desktop.service");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The program started in the portal's place is only touch: it leaves a file as a sign that the
    // bus was asked to start a portal.
    file.write("[D-BUS Service]\nName=org.freedesktop.portal.Desktop\nExec=/usr/bin/touch " +
               called.toUtf8());
    file.close();
    auto bus = QDBusConnection::sessionBus();
    const QString daemon = "org.freedesktop.DBus"; // which may know one that is installed
    bus.call(QDBusMessage::createMethodCall(daemon, "/org/freedesktop/DBus", daemon, "ReloadConfig"));

    ShortcutsPortal portal(true);
    portal.dieWhenKeysAreListed();
    const auto hotKey = grabOnWayland(Qt::AltModifier | Qt::Key_L, "like");
    int starts = 0;
    EXPECT_FALSE(QTest::qWaitFor(
        [&] {
            // Removing the file succeeds only if it was there, so a start is not counted twice.
            // The portal then takes its name again, as a newly started one would, and dies at the
            // next listing.
            if (QFile::remove(called)) {
                ++starts;
                portal.start();
            }
            // Up to three starts are allowed. A fourth within 2 s counts as going on for ever and
            // ends the wait with true, which fails the test.
            return starts > 3;
        },
        2000));
    // Without this the bus could go on starting the fake service for later tests.
    file.remove();
}

TEST(GlobalHotKeys, ActAtLeastInX11WindowsWhereNoPortalHandsThemOut) {
    OtherApplication other;
    // Either the portal's name is there without an object behind it, or it refuses two sessions.
    // One refusal would not do, as a client has to get over that after a portal has died.
    const std::function<void()> reasons[] = {
        [] { QDBusConnection("portal").unregisterObject("/org/freedesktop/portal/desktop"); },
        [] { ShortcutsPortal::refusals = 2; },
    };
    for (const auto& reason : reasons) {
        ShortcutsPortal portal(true);
        // Comes after the portal is made, because the first reason needs its connection to exist.
        reason();
        int next = 0;
        const auto hotKey =
            grabOnWayland(Qt::ControlModifier | Qt::AltModifier | Qt::Key_A, "next", [&] { ++next; });
        // The grab on the display may come only after the portal has failed, so the stroke is
        // repeated until it acts.
        EXPECT_TRUE(QTest::qWaitFor([&] {
            other.tap({control, alt, a});
            return next > 0;
        }));
    }
}

#include "GlobalHotKeysTest.moc"
