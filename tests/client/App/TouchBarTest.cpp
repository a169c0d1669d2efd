/*
 * Checks the touch bar items against a real navigation bar. Each identifier in the default,
 * control, mini and playlist bars is turned into an item, and those that are buttons must have a
 * size. The history and favorite items are then followed more closely: their state must go with
 * the navigation status and the checked state, and a click must reach the navigation bar as its
 * signal.
 */
#include "App/LQTouchBarMaker.h"
#include "Main/NavigationBar/LQNavigationVC.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Style/LQStyle.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(TouchBarTest, EveryItemOfEveryBarWorks) {
    LQNavigationVC bar(new QLineEdit);
    bar.updateNavigationStatus(true, false);
    QSignalSpy back(&bar, &LQNavigationVC::goBack);
    const LQTouchBar bars[] = {LQTouchBarMaker::makeDefaultTouchBar(), LQTouchBarMaker::makeControlTouchBar(),
                               LQTouchBarMaker::makeMiniTouchBar(),
                               LQTouchBarMaker::makePlaylistTouchBar(true)};
    for (const LQTouchBar& touchBar : bars) {
        for (const QString& identifier : touchBar.defaultItems) {
            const auto item = LQTouchBarMaker::makeItemForIdentifier(identifier, bar);
            // The cast gives null for an item that isn't itself a button, and such an item passes
            // the size check.
            const auto* const button = qobject_cast<QAbstractButton*>(item.get());
            if (identifier == LQTouchBarMaker::space)
                continue;
            EXPECT_TRUE(!button || !button->sizeHint().isEmpty()) << identifier.toStdString();
        }
    }
    const auto history = LQTouchBarMaker::makeItemForIdentifier("com.pelora.client.view-history", bar);
    EXPECT_EQ(history->toolTip(), "访问历史");
    const auto buttons = history->findChildren<QAbstractButton*>();
    ASSERT_EQ(buttons.size(), 2);
    EXPECT_TRUE(buttons[0]->isEnabled());
    EXPECT_FALSE(buttons[1]->isEnabled());
    // The buttons found earlier must follow a later change of status, without the item being made
    // anew.
    bar.updateNavigationStatus(true, true);
    EXPECT_TRUE(buttons[1]->isEnabled());
    buttons[0]->click();
    EXPECT_EQ(back.size(), 1);

    const auto favorite = LQTouchBarMaker::makeItemForIdentifier("com.pelora.client.player-fav", bar);
    auto* const heart = qobject_cast<LQToolbarButton*>(favorite.get());
    ASSERT_TRUE(heart);
    heart->setChecked(true);
    EXPECT_EQ(heart->titleColor(), LQStyle::currentStyle()->CA0);
    heart->setChecked(false);
    EXPECT_EQ(heart->titleColor(), LQStyle::currentStyle()->CB0);
}
