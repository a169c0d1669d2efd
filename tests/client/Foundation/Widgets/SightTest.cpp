#include "Widgets/Base/LQSight.h"

#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>
#include <xcb/xcb.h>

TEST(Sight, AViewIsSeenWhileItsWindowIsOnTheScreen) {
    QWidget window, other;
    auto* const view = new QWidget(&window);
    const LQSight& sight = *new LQSight(view);
    const auto becomes = [&](bool seen) { return QTest::qWaitFor([&] { return sight.isSeen() == seen; }); };
    EXPECT_FALSE(sight.isSeen());
    window.show();
    EXPECT_TRUE(becomes(true));

    // As a window manager does it to a minimised window, and to those of another workspace.
    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const auto settle = [x11] { free(xcb_get_input_focus_reply(x11, xcb_get_input_focus(x11), nullptr)); };
    xcb_unmap_window(x11, xcb_window_t(window.winId()));
    settle();
    EXPECT_TRUE(becomes(false));
    EXPECT_TRUE(view->isVisible());
    xcb_map_window(x11, xcb_window_t(window.winId()));
    settle();
    EXPECT_TRUE(becomes(true));
    xcb_disconnect(x11);

    view->setParent(&other); // hides it
    EXPECT_FALSE(sight.isSeen());
    view->show();
    EXPECT_FALSE(sight.isSeen());
    other.show();
    EXPECT_TRUE(becomes(true));
}
