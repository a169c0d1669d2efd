/*
 * Tests the lyric settings section against the global configuration in both directions. A choice
 * made in a pop-up has to be stored and announced once, and a value set elsewhere has to appear in
 * the pop-ups. The fixture counts the style notifications with an observer of its own.
 */
#include "Lyrics/Desktop/LQLyric.h"
#include "SettingsPage/Sections/LQSettingLyricConfigView.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "platform/NotificationCenter.h"

#include <gmock/gmock.h>

using namespace testing;
using Config = LQGlobalConfiguration;

namespace {

struct LyricSectionTest : Test {
    LyricSectionTest() {
        platform::NotificationCenter::defaultCenter().addObserver(
            &observer, LQLyricStyleDidChangeNotification, [this](const auto&) { ++announced; });
    }
    static void choose(const LQSettingLyricConfigView& section, const QString& name, const QString& title) {
        for (LQPopUpButton* const popUp : section.findChildren<LQPopUpButton*>()) {
            if (popUp->accessibleName() != name)
                continue;
            popUp->setCurrentText(title);
            // Setting the text in code is not a user's choice, so the signal that stands for one
            // is emitted by hand.
            emit popUp->activated(popUp->currentIndex());
        }
    }
    static QStringList shown(const LQSettingLyricConfigView& section) {
        QStringList titles;
        for (const LQPopUpButton* const popUp : section.findChildren<LQPopUpButton*>())
            titles << popUp->titleOfSelectedItem();
        return titles;
    }
    QObject observer;
    int announced = 0;
};

} // namespace

TEST_F(LyricSectionTest, StoresAndAnnouncesEachChoice) {
    // The pop-up has no entry for 31 and shows 30 instead.
    Config::setDesktopLyricFontSize(31);
    const LQSettingLyricConfigView section;
    // The usual orange is none of the colours; the first of them stands there.
    EXPECT_EQ(shown(section), QStringList({"居中", "30", "Pelora橙", "苹方-常规"}));

    choose(section, "对齐", "居右");
    choose(section, "字号", "44");
    choose(section, "颜色", "琉璃蓝");
    choose(section, "字体", "苹方-粗体");
    EXPECT_EQ(Config::desktopLyricAlignment(), 1);
    EXPECT_EQ(Config::desktopLyricFontSize(), 44);
    EXPECT_EQ(Config::desktopLyricFontColor(), QColor(0x3B9DEF));
    EXPECT_EQ(Config::desktopLyricFontName(), "PingVaroSC-Semibold");
    EXPECT_EQ(announced, 4);

    // A font that can't be used is neither stored nor announced: the semibold one stays and the
    // count remains 4.
    choose(section, "字体", "娃娃体-常规"); // not installed
    EXPECT_EQ(Config::desktopLyricFontName(), "PingVaroSC-Semibold");
    EXPECT_EQ(announced, 4);

    Config::setDesktopLyricFontSize(20); // as the window does
    EXPECT_EQ(shown(section), QStringList({"居右", "20", "琉璃蓝", "苹方-粗体"}));
}
