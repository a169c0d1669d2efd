#include "MenuFixture.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <gmock/gmock.h>

using namespace testing;

TEST(HotKey, FitsIntoANumberAndIsReadable) {
    using K = LQHotKey;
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
        const QKeyCombination held = key.keySequence().isEmpty() ? QKeyCombination() : key.keySequence()[0];
        EXPECT_EQ(K::fromKeys(held.key(), held.keyboardModifiers()), key) << text;
    }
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
    menu.manager->saveHotKey(other, false, "window.minimode");
    menu.manager->saveHotKey({}, false, "player.like"); // nothing
    LQGlobalConfiguration::setEnableGlobalHotKey(true);
    menu.manager->loadHotKeys();
    EXPECT_EQ(menu.item("window.minimode").hotKey(), other);
    EXPECT_EQ(menu.item("window.minimode").globalHotKey().displayText(), "⌃⌘S");
    EXPECT_EQ(menu.item("player.like").hotKey().displayText(), "⌘L");
    EXPECT_TRUE(next.isGlobalEnabled());
    EXPECT_EQ(menu.manager->registeredMenuItemWithHotKey({u'f', LQHotKey::Command}), menu.items.last());
    EXPECT_FALSE(menu.manager->registeredMenuItemWithHotKey({u's', LQHotKey::Command}));

    menu.manager->resetDefaultKeyEquivalents();
    EXPECT_FALSE(LQGlobalConfiguration::enableGlobalHotKey());
    EXPECT_FALSE(next.isGlobalEnabled());
    EXPECT_EQ(menu.item("window.minimode").hotKey().displayText(), "⌘S");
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
        QTest::keyClick(menu.window.windowHandle(), Qt::Key_Space);
    }
    EXPECT_EQ(field.text(), " ");
    EXPECT_EQ(clicks, 1);
    EXPECT_THAT(menu.ran, ElementsAre("player.play@key"));
}
