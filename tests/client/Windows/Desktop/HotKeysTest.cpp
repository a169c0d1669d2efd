/*
 * Follows a hot key from its packed number and its texts, through the manager that stores and
 * finds it, to the menu item it runs. The first two tests need no window on the screen. The last
 * two need an active one, since the keyboard's owner decides whether a shortcut or a widget gets
 * the key. The last also needs an X server that repeats held keys.
 */
#include "MenuFixture.h"
#include "Widgets/Button/LQButton.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <gmock/gmock.h>
#include <xcb/xtest.h>

using namespace testing;

TEST(HotKey, FitsIntoANumberAndIsReadable) {
    using K = LQHotKey;
    // The low 16 bits hold the character and the modifiers lie above: Command is 1048576 and l is
    // 108, which makes 1048684, and Control adds 262144 for 1310828. In Qt's names Command is Ctrl
    // and Control is Meta.
    const struct {
        K key;
        quint64 packed;
        const char* text;
        const char* keys;
    } cases[] = {
        {{u'l', K::Command}, 1048684, "⌘L", "Ctrl+L"},
        {{u'l', K::Control | K::Command}, 1310828, "⌃⌘L", "Ctrl+Meta+L"},
        {{K::Left, K::Command}, 1111810, "⌘←", "Ctrl+Left"},
        {{K::Left, K::Control | K::Command}, 1373954, "⌃⌘←", "Ctrl+Meta+Left"},
        {{u's', K::Control | K::Command}, 1310835, "⌃⌘S", "Ctrl+Meta+S"},
        {{u'1', K::Shift | K::Command}, 1179697, "⇧⌘1", "Ctrl+Shift+1"},
        {{u's', K::Option}, 524403, "⌥S", "Alt+S"},
        {{u' ', 0}, 32, "空格键", "Space"},
        {{}, 0, "", ""},
    };
    for (const auto& [key, packed, text, keys] : cases) {
        EXPECT_EQ(key.unsignedIntegerValue(), packed) << text;
        EXPECT_EQ(K::fromUnsignedInteger(packed), key) << text;
        EXPECT_EQ(key.displayText(), text);
        EXPECT_EQ(key.keySequence(), QKeySequence(keys)) << text;
        EXPECT_EQ(QKeySequence(key.nativeText(), QKeySequence::NativeText), QKeySequence(keys)) << text;
        // An empty sequence has no first key to take, so the last row goes in as a default
        // combination and must still come back as the empty hot key.
        const QKeyCombination held = key.keySequence().isEmpty() ? QKeyCombination() : key.keySequence()[0];
        EXPECT_EQ(K::fromKeys(held.key(), held.keyboardModifiers()), key) << text;
    }
    // Modifiers alone end in a plus, as the key is still to come.
    EXPECT_EQ((K{K::None, K::Command | K::Shift}).nativeText(), "Ctrl+Shift+");
    EXPECT_EQ((K{K::Left, K::Control | K::Command}).displayText("-"), "⌃-⌘-←");
}

TEST(HotKey, ItemsHaveTheUsersKeysOrTheUsualOnes) {
    MenuFixture menu;
    MenuItem& next = menu.item("player.next");
    EXPECT_EQ(next.keys(), QKeySequence("Ctrl+Right"));
    EXPECT_EQ(next.globalHotKey().displayText(), "⌃⌘→");
    EXPECT_FALSE(next.isGlobalEnabled());
    EXPECT_EQ(menu.manager->setableMenuItems().size(), 8);

    const LQHotKey other{u's', LQHotKey::Option};
    // With false the plain key is saved; the global one keeps its default, as ⌃⌘S shows below.
    menu.manager->saveHotKey(other, false, "window.minimode");
    menu.manager->saveHotKey({}, false, "player.like"); // nothing
    LQGlobalConfiguration::setEnableGlobalHotKey(true);
    menu.manager->loadHotKeys();
    EXPECT_EQ(menu.item("window.minimode").hotKey(), other);
    EXPECT_EQ(menu.item("window.minimode").globalHotKey().displayText(), "⌃⌘S");
    // Saving an empty hot key didn't take the default away.
    EXPECT_EQ(menu.item("player.like").hotKey().displayText(), "⌘L");
    EXPECT_TRUE(next.isGlobalEnabled());
    // The search item has no identifier and can't be set, yet its key counts as taken. ⌘S is free,
    // because its item has moved to ⌥S.
    EXPECT_EQ(menu.manager->registeredMenuItemWithHotKey({u'f', LQHotKey::Command}), menu.items.last());
    EXPECT_FALSE(menu.manager->registeredMenuItemWithHotKey({u's', LQHotKey::Command}));

    menu.manager->resetDefaultKeyEquivalents();
    EXPECT_FALSE(LQGlobalConfiguration::enableGlobalHotKey());
    EXPECT_FALSE(next.isGlobalEnabled());
    EXPECT_EQ(menu.item("window.minimode").hotKey().displayText(), "⌘S");
    // A reset removes the stored value instead of writing the default over it.
    EXPECT_FALSE(menu.stored("window.minimode").isValid());
}

// Space plays and pauses, but who has the keyboard may need it more.
TEST(HotKey, SpaceIsLeftToButtonsAndFields) {
    MenuFixture menu;
    QLineEdit field(&menu.window);
    QPushButton button(&menu.window);
    QWidget page(&menu.window);
    page.setFocusPolicy(Qt::StrongFocus);
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    menu.window.show();
    menu.window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&menu.window));
    for (QWidget* const view : {static_cast<QWidget*>(&field), static_cast<QWidget*>(&button), &page}) {
        view->setFocus();
        // The key goes to the window and not to the view, so that Qt itself finds out who gets it.
        QTest::keyClick(menu.window.windowHandle(), Qt::Key_Space);
    }
    EXPECT_EQ(field.text(), " ");
    EXPECT_EQ(clicks, 1);
    // One run for three presses: the field typed its space and the button was clicked, so just the
    // plain page left the key to the menu.
    EXPECT_THAT(menu.ran, ElementsAre("player.play@key"));
}

// Pressed on the display, which repeats what is held.
TEST(HotKey, AHeldKeyActsOnceButForTheVolumeAndInText) {
    MenuFixture menu;
    LQButton button(&menu.window);
    QLineEdit field(&menu.window);
    struct : QWidget {
        int presses = 0;
        void keyPressEvent(QKeyEvent*) override { ++presses; }
    } page;
    page.setParent(&menu.window);
    int clicks = 0;
    QObject::connect(&button, &LQButton::clicked, [&] { ++clicks; });
    struct Presses : QObject {
        int count = 0;
        // Counts the presses as they reach the window, before they become shortcuts or key events.
        // Returning false lets them go on.
        bool eventFilter(QObject*, QEvent* event) override {
            count += event->type() == QEvent::ShortcutOverride;
            return false;
        }
    } presses;
    menu.window.show();
    menu.window.windowHandle()->installEventFilter(&presses);
    menu.window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&menu.window));

    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> x11(xcb_connect(nullptr, nullptr),
                                                                           &xcb_disconnect);
    // The first round presses the keys and waits until more than 10 presses came in; the second
    // lets go. Its wait ends at once, as the count is already reached, so what a release causes
    // may still be under way on return.
    const auto hold = [&](std::initializer_list<uint8_t> keys) {
        presses.count = 0;
        for (const uint8_t type : {XCB_KEY_PRESS, XCB_KEY_RELEASE}) {
            for (const uint8_t key : keys)
                xcb_test_fake_input(x11.get(), type, key, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
            xcb_flush(x11.get());
            EXPECT_TRUE(QTest::qWaitFor([&] { return presses.count > 10; }));
        }
    };
    // These are key codes of the X server, not Qt's keys.
    constexpr uint8_t enter = 36, control = 37, space = 65, up = 111, right = 114;
    hold({control, right});
    EXPECT_THAT(menu.ran, ElementsAre("player.next@key"));
    hold({control, up});
    EXPECT_GT(menu.ran.count("player.volume-up@key"), 5);
    for (const uint8_t key : {space, enter}) {
        button.setFocus();
        hold({key});
        // A button clicks on release, hence the wait. The exchange then clears the count for the
        // next key.
        EXPECT_TRUE(QTest::qWaitFor([&] { return clicks > 0; }));
        EXPECT_EQ(std::exchange(clicks, 0), 1);
    }
    field.setFocus();
    hold({space});
    EXPECT_GT(field.text().size(), 5);
    page.setFocus();
    hold({enter});
    EXPECT_EQ(page.presses, 1);
}
