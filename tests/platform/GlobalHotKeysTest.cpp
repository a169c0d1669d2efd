#include "platform/GlobalHotKeys.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QTest>
#include <QThread>
#include <QVariantMap>

#include <cstdlib>
#include <gtest/gtest.h>
#include <memory>
#include <mutex>
#include <xcb/xcb.h>
#include <xcb/xtest.h>

using platform::grabGlobalHotKey;

namespace {

constexpr xcb_keycode_t control = 37, alt = 64, super = 133, numLock = 77, right = 114, q = 24, a = 38;

// Another application, which has the keyboard, and the hands on it.
class OtherApplication {
public:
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
        const auto ofOne = symbolsOf(one), ofOther = symbolsOf(other);
        for (const auto& [key, symbols] : {std::pair(one, ofOther.get()), {other, ofOne.get()}})
            xcb_change_keyboard_mapping(x11_, 1, key, symbols->keysyms_per_keycode,
                                        xcb_get_keyboard_mapping_keysyms(symbols));
        settle();
    }

    // How often it got this key since the last question.
    int got(xcb_keycode_t key) {
        settle();
        int count = 0;
        while (xcb_generic_event_t* const event = xcb_poll_for_event(x11_)) {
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

// What a Wayland desktop offers instead. Answers while the test waits, on a thread of its own.
class ShortcutsPortal : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.GlobalShortcuts")
    Q_PROPERTY(uint version MEMBER version_ CONSTANT)
public:
    ShortcutsPortal() {
        bus_.registerObject(path_, this,
                            QDBusConnection::ExportAllSlots | QDBusConnection::ExportAllProperties);
        bus_.registerService("org.freedesktop.portal.Desktop");
        moveToThread(&thread_);
        thread_.start();
    }
    ~ShortcutsPortal() override {
        bus_.unregisterObject(path_);
        thread_.quit();
        thread_.wait();
    }

    QStringList bound() {
        const std::lock_guard lock(mutex_);
        return bound_;
    }

    void letGo(const QString& id) {
        auto signal =
            QDBusMessage::createSignal(path_, "org.freedesktop.portal.GlobalShortcuts", "Deactivated");
        signal << QVariant::fromValue(QDBusObjectPath(session_)) << id << qulonglong(0) << QVariantMap();
        bus_.send(signal);
    }

public slots:
    QDBusObjectPath CreateSession(const QVariantMap& options) {
        const QString sender = QDBusConnection::sessionBus().baseService().mid(1).replace('.', '_');
        const QString token = options["handle_token"].toString();
        const QString request = path_ + "/request/" + sender + '/' + token;
        session_ = path_ + "/session/" + sender + '/' + token;
        auto signal = QDBusMessage::createSignal(request, "org.freedesktop.portal.Request", "Response");
        signal << 0u << QVariantMap{{"session_handle", session_}};
        bus_.send(signal);
        return QDBusObjectPath(request);
    }
    void BindShortcuts(const QDBusMessage& call) {
        const std::lock_guard lock(mutex_);
        bound_.clear();
        const auto shortcuts = call.arguments()[1].value<QDBusArgument>();
        for (shortcuts.beginArray(); !shortcuts.atEnd();) {
            QString id;
            QVariantMap properties;
            shortcuts.beginStructure();
            shortcuts >> id >> properties;
            shortcuts.endStructure();
            bound_ << id + ' ' + properties["description"].toString();
        }
    }

private:
    const QString path_ = "/org/freedesktop/portal/desktop";
    const uint version_ = 1;
    QString session_;
    std::mutex mutex_;
    QStringList bound_;
    QThread thread_;
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "portal");
};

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
    EXPECT_EQ(next, 0);
    for (const auto key : {control, super, right})
        other.release(key);
    QTest::qWait(50);
    EXPECT_EQ(next, 1);

    other.tap({numLock});
    other.tap({control, super, right});
    other.tap({numLock});
    QTest::qWait(50);
    EXPECT_EQ(next, 2);
    EXPECT_EQ(other.got(right), 0);
    other.tap({control, right}); // one modifier less
    EXPECT_EQ(other.got(right), 1);

    hotKey.reset();
    other.tap({control, super, right});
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
    EXPECT_TRUE(QTest::qWaitFor([&] {
        other.tap({control, alt, q});
        return next > 0;
    }));
    other.got(a);
    other.tap({control, alt, a});
    EXPECT_EQ(other.got(a), 1);
    other.exchange(a, q);
}

TEST(GlobalHotKeys, AreRefusedWhenTakenOrNotOnTheKeyboard) {
    const QKeyCombination keys(Qt::ControlModifier | Qt::AltModifier, Qt::Key_A);
    const auto first = grabGlobalHotKey(keys, "next", [] {});
    EXPECT_TRUE(first);
    EXPECT_FALSE(grabGlobalHotKey(keys, "next", [] {}));
    EXPECT_FALSE(grabGlobalHotKey(Qt::ControlModifier | Qt::Key_unknown, "next", [] {}));
    OtherApplication other;
    other.tap({control, a}); // no key stands for all of them
    EXPECT_EQ(other.got(a), 1);

    // Somebody else's, whatever its locks.
    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    xcb_grab_key(x11, 0, root, XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_LOCK, a, XCB_GRAB_MODE_ASYNC,
                 XCB_GRAB_MODE_ASYNC);
    std::free(xcb_get_input_focus_reply(x11, xcb_get_input_focus(x11), nullptr));
    EXPECT_FALSE(grabGlobalHotKey(Qt::ShiftModifier | Qt::Key_A, "next", [] {}));
    xcb_disconnect(x11);
    EXPECT_TRUE(QTest::qWaitFor(
        [] { return grabGlobalHotKey(Qt::ShiftModifier | Qt::Key_A, "next", [] {}) != nullptr; }));
}

TEST(GlobalHotKeys, AreAskedForOnWayland) {
    ShortcutsPortal portal;
    qputenv("WAYLAND_DISPLAY", "wayland-0");
    int next = 0;
    const QKeyCombination right(Qt::ControlModifier | Qt::MetaModifier, Qt::Key_Right);
    auto first = grabGlobalHotKey(right, "next", [&] { ++next; });
    const auto second = grabGlobalHotKey(Qt::AltModifier | Qt::Key_L, "like", [] {});
    qunsetenv("WAYLAND_DISPLAY");
    EXPECT_TRUE(QTest::qWaitFor([&] { return portal.bound().size() == 2; }));
    EXPECT_EQ(portal.bound(), QStringList({"CTRL+LOGO+Right next", "ALT+l like"}));
    portal.letGo("CTRL+LOGO+Right");
    EXPECT_TRUE(QTest::qWaitFor([&] { return next == 1; }));
    first.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return portal.bound().size() == 1; }));
}

#include "GlobalHotKeysTest.moc"
