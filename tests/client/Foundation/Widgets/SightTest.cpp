/*
 * Follows one LQSight while its window is shown, leaves the screen and returns, and while its view
 * moves to another window.
 */
#include "OnScreen.h"
#include "Widgets/Base/LQSight.h"

#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>

TEST(Sight, AViewIsSeenWhileItsWindowIsOnTheScreen) {
    QWidget window, other;
    auto* const view = new QWidget(&window);
    const LQSight& sight = *new LQSight(view);
    const auto becomes = [&](bool seen) { return QTest::qWaitFor([&] { return sight.isSeen() == seen; }); };
    EXPECT_FALSE(sight.isSeen());
    window.show();
    EXPECT_TRUE(becomes(true));

    setOnScreen(*window.windowHandle(), false);
    EXPECT_TRUE(becomes(false));
    EXPECT_TRUE(view->isVisible());
    setOnScreen(*window.windowHandle(), true);
    EXPECT_TRUE(becomes(true));

    view->setParent(&other); // hides it
    EXPECT_FALSE(sight.isSeen());
    // The other window is still hidden, so the view counts as seen only after that window is shown
    // too.
    view->show();
    EXPECT_FALSE(sight.isSeen());
    other.show();
    EXPECT_TRUE(becomes(true));
}
