/*
 * Drives the settings page in a shown window: layout, radio buttons, check boxes, keyboard focus
 * and the recording of hot keys. The page shares its manager and window with MenuFixture, so a
 * recorded key can be followed from the field into storage and on to the menu action it runs. Keys
 * are sent to the window rather than to a widget, so they go through focus and shortcuts like
 * typed ones. Controls are found by title or accessible name, and a name that matches none throws.
 */
#include "../Desktop/MenuFixture.h"
#include "SettingsPage/HotKeys/LQHotKeyTextField.h"
#include "SettingsPage/LQSettingComponentView.h"
#include "SettingsPage/LQSettingsVC.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/GlobalHotKeys.h"

#include <QScrollArea>
#include <QTest>
#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SettingsPageTest : Test, MenuFixture {
    // As a member of the derived class the page is destroyed before the window that is its parent,
    // which then has no child left to delete.
    LQSettingsVC page{*manager, &window};

    SettingsPageTest() {
        window.resize(860, 800);
        page.resize(window.size());
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    template <class Button>
    Button& button(const QString& title) {
        // The beginning of the title is enough and the first match wins, so the title given must
        // not also begin an earlier button's text.
        for (Button* const one : page.findChildren<Button*>())
            if (one->text().trimmed().startsWith(title))
                return *one;
        throw std::out_of_range(title.toStdString());
    }
    LQHotKeyTextField& field(const QString& name) {
        for (LQHotKeyTextField* const one : page.findChildren<LQHotKeyTextField*>())
            if (one->accessibleName() == name)
                return *one;
        throw std::out_of_range(name.toStdString());
    }
    void type(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(window.windowHandle(), key, modifiers);
    }
    static QString toast() {
        // The first visible LQWindow with a content view counts as the toast, and its accessible
        // name is the message. The result is empty when there is none.
        for (QWidget* const widget : QApplication::topLevelWidgets()) {
            const auto* const shown = qobject_cast<LQWindow*>(widget);
            if (shown && shown->isVisible() && shown->contentView())
                return shown->contentView()->accessibleName();
        }
        return {};
    }
};

} // namespace

TEST_F(SettingsPageTest, StacksItsSections) {
    QList<int> tops;
    // Children come in the order they were added, and y counts from the parent's top, so the list
    // pins both the order and the gaps. The last section begins at 1378, which leaves 185 of the
    // 1563 for it and the margin below.
    for (const auto* const section : page.findChildren<LQSettingComponentView*>())
        tops << section->y();
    EXPECT_EQ(tops, QList<int>({70, 180, 292, 880, 992, 1264, 1378}));
    EXPECT_EQ(page.findChild<LQSettingComponentView*>()->parentWidget()->height(), 1563);
}

TEST_F(SettingsPageTest, FollowsSettingsAlsoWhileItIsAway) {
    // The page is hidden for the whole test, so its controls must follow the configuration without
    // being shown again.
    page.hide();
    LQGlobalConfiguration::setSongListeningQuality(4);
    EXPECT_TRUE(button<LQRadio>("无损品质").isChecked());
    LQGlobalConfiguration::setSongListeningQuality(5); // none of the three
    EXPECT_TRUE(button<LQRadio>("高品质").isChecked());
    button<LQRadio>("标准品质").click();
    EXPECT_EQ(LQGlobalConfiguration::songListeningQuality(), 2);
    // Unlike the quality, which falls back to one of its radios, a close setting of 3 leaves both
    // of these off.
    LQGlobalConfiguration::setCloseFeature(3);
    EXPECT_FALSE(button<LQRadio>("最小化窗口").isChecked() || button<LQRadio>("退出Pelora音乐").isChecked());
    button<LQRadio>("退出Pelora音乐").click();
    EXPECT_EQ(LQGlobalConfiguration::closeFeature(), 2u);
    LQGlobalConfiguration::setNoticeOnPlay(false);
    EXPECT_FALSE(button<LQCheckBox>("播放下一首时").isChecked());
    button<LQCheckBox>("播放下一首时").click();
    EXPECT_TRUE(LQGlobalConfiguration::noticeOnPlay());
}

TEST_F(SettingsPageTest, ShowsWhereTheKeyboardIs) {
    // With 4 stored, 无损品质 is the checked radio, and Tab has to enter the group there.
    LQGlobalConfiguration::setSongListeningQuality(4);
    page.setFocus();
    type(Qt::Key_Tab);
    EXPECT_EQ(window.focusWidget(), &button<LQRadio>("无损品质")); // which is on
    // The part of the page left inside the style's insets. The focused control must lie wholly
    // within it, so the page has to scroll along with the focus.
    const QRect free = page.rect().marginsRemoved(LQStyle::currentStyle()->safeAreaInsets.toMargins());
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
        // The key is typed after each check, so the first round looks at the radio just reached,
        // and the way back begins where the way forward ended.
        for (int i = 0; i < 24; ++i, type(key)) {
            const QWidget* const focus = window.focusWidget();
            const QRect place(focus->mapTo(&page, QPoint()), focus->size());
            EXPECT_TRUE(free.contains(place)) << focus->accessibleName().toStdString() << place.y();
        }
    }
}

TEST_F(SettingsPageTest, RecordsAKeyAndKeepsItFromTheMenu) {
    LQHotKeyTextField& next = field("下一首 快捷键");
    QStringList recorded;
    QObject::connect(&next, &LQHotKeyTextField::hotKeyRecorded,
                     [&](const LQHotKey& key) { recorded << key.displayText(); });
    QTest::mouseClick(&next, Qt::LeftButton);
    // Ctrl goes down alone first, as in real typing. Neither it nor Ctrl+Tab may end the
    // recording.
    QTest::keyPress(window.windowHandle(), Qt::Key_Control);
    type(Qt::Key_Tab, Qt::ControlModifier); // no key to record
    EXPECT_TRUE(next.isRecording());
    // The signal still reports ⌘F, but the search owns that key: the field returns to ⌘→, the
    // toast names the owner, and the search itself does not run. Qt's Control shows as ⌘ in the
    // field and as Ctrl in the toast.
    type(Qt::Key_F, Qt::ControlModifier); // the search's
    EXPECT_FALSE(next.isRecording());
    EXPECT_THAT(recorded, ElementsAre("⌘F"));
    EXPECT_EQ(next.hotKey().displayText(), "⌘→");
    EXPECT_EQ(toast(), "快捷键 [Ctrl+F] 已注册为 [搜索] 功能");
    EXPECT_TRUE(ran.isEmpty());

    QTest::mouseClick(&next, Qt::LeftButton);
    type(Qt::Key_L, Qt::ControlModifier);
    EXPECT_EQ(toast(), "快捷键 [Ctrl+L] 已注册为 [喜欢歌曲] 功能");
    EXPECT_EQ(next.hotKey().displayText(), "⌘→");
    EXPECT_FALSE(stored("player.next").isValid());

    // Both keys end a recording without a result, so recorded stays at 2, the refused ⌘F and ⌘L.
    // Space begins the recording here because the field has the focus, and it must not reach the
    // menu's play action.
    for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Backspace}) {
        next.setFocus();
        type(Qt::Key_Space); // the key that plays
        EXPECT_TRUE(next.isRecording());
        type(key);
        EXPECT_FALSE(next.isRecording());
    }
    EXPECT_EQ(recorded.size(), 2);
    QTest::mouseClick(&next, Qt::LeftButton);
    type(Qt::Key_F5, Qt::ControlModifier); // can't be kept
    EXPECT_EQ(next.hotKey().displayText(), "⌘→");

    // Ctrl+J is free, so it is stored and the menu takes it over. The second stroke runs the
    // action; ran holds that one entry, so no stroke made while recording got through to the menu.
    QTest::mouseClick(&next, Qt::LeftButton);
    type(Qt::Key_J, Qt::ControlModifier);
    EXPECT_EQ(stored("player.next").toULongLong(),
              (LQHotKey{u'j', LQHotKey::Command}).unsignedIntegerValue());
    type(Qt::Key_J, Qt::ControlModifier);
    EXPECT_THAT(ran, ElementsAre("player.next@key"));
}

TEST_F(SettingsPageTest, LeavesTheKeyboardToThePageAfterAClick) {
    LQHotKeyTextField& next = field("下一首 快捷键");
    QTest::mouseClick(&next, Qt::LeftButton);
    // After a recording begun by a click the field must not keep the focus. If it did, Space would
    // begin another recording, as it does on a focused field, and playback would not pause.
    type(Qt::Key_J, Qt::ControlModifier);
    type(Qt::Key_Space); // pauses, and begins no other recording
    EXPECT_THAT(ran, ElementsAre("player.play@key"));

    QTest::mouseClick(&next, Qt::LeftButton);
    QWidget another;
    another.show();
    another.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&another));
    EXPECT_FALSE(next.isRecording()) << "global keys would stay off";
}

TEST_F(SettingsPageTest, GlobalKeysComeWithTheirSwitchAndGoWithTheDefaults) {
    LQHotKeyTextField& like = field("喜欢歌曲 全局快捷键");
    EXPECT_FALSE(like.isEnabled());
    button<LQCheckBox>("启用全局快捷键").click();
    EXPECT_TRUE(like.isEnabled());
    EXPECT_TRUE(item("player.like").isGlobalEnabled());
    QTest::mouseClick(&like, Qt::LeftButton);
    EXPECT_FALSE(item("player.like").isGlobalEnabled()) << "its own key would never reach the field";
    // Once the recording ends, the global key is switched on again, now as ⌥K.
    type(Qt::Key_K, Qt::AltModifier);
    EXPECT_TRUE(item("player.like").isGlobalEnabled());
    EXPECT_EQ(item("player.like").globalHotKey().displayText(), "⌥K");
    EXPECT_TRUE(stored("player.like.global").isValid());

    // Two rows exchange theirs: the first one gets its new key when the other lets go.
    const auto record = [this](const QString& name, Qt::Key key) {
        QTest::mouseClick(&field(name), Qt::LeftButton);
        type(key, Qt::ControlModifier | Qt::MetaModifier);
    };
    record("下一首 全局快捷键", Qt::Key_Left);
    record("上一首 全局快捷键", Qt::Key_Right);
    // Grabbing either key again has to fail, which proves that both rows hold theirs with the
    // system and don't merely display them.
    for (const char* const row : {"player.next", "player.prev"})
        EXPECT_FALSE(platform::grabGlobalHotKey(item(row).globalHotKey().keySequence()[0], {}, [] {}));

    // Restoring the defaults also turns the switch off: the field is disabled again, and ⌃⌘L
    // replaces the recorded ⌥K.
    button<LQSecondaryButton>("恢复默认").click();
    EXPECT_FALSE(stored("player.like.global").isValid());
    EXPECT_FALSE(LQGlobalConfiguration::enableGlobalHotKey());
    EXPECT_FALSE(like.isEnabled());
    EXPECT_EQ(like.hotKey().displayText(), "⌃⌘L");
}
