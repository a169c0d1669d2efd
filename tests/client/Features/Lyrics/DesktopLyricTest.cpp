#include "../Player/Service/PlayerFixture.h"
#include "Desktop/DesktopLyricGeometry.h"
#include "Desktop/LQLyric.h"
#include "Settings/LQGlobalConfiguration.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/NotificationCenter.h"

#include <utility>
#include <xcb/xcb.h>

using namespace testing;
using namespace DesktopLyricGeometry;

TEST(DesktopLyricGeometry, StaysWhereHalfOfItIsSeen) {
    const QRectF usual(300, 50, 800, 100);
    const QList<QRectF> one{{0, 0, 1920, 1080}};
    const QList<QRectF> two{{0, 0, 1920, 1080}, {1920, 0, 1920, 1080}};
    struct Case {
        QRectF frame;
        QList<QRectF> screens;
        bool stays;
    };
    for (const auto& [frame, screens, stays] :
         {Case{{1520, 50, 800, 100}, one, true}, Case{{1521, 50, 800, 100}, one, false},
          Case{{0, -50, 800, 100}, one, true}, Case{{0, -51, 800, 100}, one, false},
          Case{{2500, 50, 800, 100}, two, true}, Case{{2500, 50, 800, 100}, one, false},
          Case{{}, one, false}})
        EXPECT_EQ(visibleDesktopWindowFrame(frame, screens), stays ? frame : usual)
            << frame.x() << " " << frame.y();
    EXPECT_EQ(flipped({300, 50, 800, 100}, 1080), QRectF(300, 930, 800, 100));
}

TEST(DesktopLyricGeometry, LeavesThePlayBarFree) {
    const QRectF usual(300, 50, 800, 100);
    const QSizeF size = windowSizeForFontSize(30);
    const double height = size.height();
    const struct {
        QRectF mainWindow, screen, expected;
    } cases[] = {
        {{420, 170, 1080, 740}, {0, 0, 1920, 1080}, usual}, // they don't meet
        {{}, {0, 0, 1440, 900}, usual},
        {{400, 120, 1080, 740}, {0, 0, 1920, 1080}, {{300, 120 - height}, size}},
        {{180, 60, 1080, 740}, {0, 0, 1440, 900}, {{300, 800}, size}}, // no room below
        {{0, 0, 1280, 720}, {0, 0, 1280, 720}, {{300, 720 - height}, size}},
    };
    for (const auto& [mainWindow, screen, expected] : cases)
        EXPECT_EQ(firstDesktopWindowFrame(mainWindow, screen, 30), expected) << mainWindow.y();
}

TEST(DesktopLyricGeometry, FontAndWindowGrowTogether) {
    EXPECT_EQ(windowSizeForFontSize(30).width(), 712);
    EXPECT_EQ(windowSizeForFontSize(18), QSize(496, 62));
    EXPECT_EQ(windowSizeForFontSize(31), windowSizeForFontSize(30));
    for (int fontSize = minFontSize; fontSize <= maxFontSize; fontSize += fontSizeGap) {
        const QSize size = windowSizeForFontSize(fontSize);
        EXPECT_EQ(fontSizeForWindowSize(size), fontSize);
        EXPECT_EQ(fontSizeForWindowSize(size.expandedTo(minSize).boundedTo(maxSize)), fontSize);
        EXPECT_EQ(fontSizeForWindowSize(size - QSize(1, 0)), std::max(fontSize - fontSizeGap, minFontSize));
    }
    for (const int unknown : {-5, 0, 17, 45, 1000}) // whatever a stored setting says
        EXPECT_EQ(windowSizeForFontSize(unknown), windowSizeForFontSize(unknown < 18 ? 18 : 44));
}

namespace {

struct DesktopLyricTest : PlayerFixture {
    static QWidget* lyricWindow() {
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (widget->windowTitle() == u"桌面歌词")
                return widget;
        return nullptr;
    }
    static bool isTransient(const QWidget* widget) {
        auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
        const auto question = xcb_get_property(x11, 0, xcb_window_t(widget->winId()),
                                               XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_ANY, 0, 0);
        auto* const reply = xcb_get_property_reply(x11, question, nullptr);
        const bool isSet = reply->type != XCB_ATOM_NONE;
        free(reply);
        return isSet;
    }
};

} // namespace

TEST_F(DesktopLyricTest, ComesAndGoesAndRemembersItsPlace) {
    QObject observer;
    QList<bool> hidden;
    QList<int> fontSizes;
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(&observer, kLQLyricToggleNotification, [&](const auto& notification) {
        hidden << notification.userInfo["hidden"].toBool();
        EXPECT_EQ(LQLyric::desktopLyricHidden(), hidden.last());
    });
    center.addObserver(&observer, LQLyricDesktopWindowDidResizeNotification, [&](const auto& notification) {
        fontSizes << notification.userInfo["fontSize"].toInt();
    });

    EXPECT_TRUE(LQLyric::desktopLyricHidden());
    LQLyric::toggleDesktopLyricWindow();
    EXPECT_FALSE(LQLyric::desktopLyricHidden());
    QWidget* const shown = lyricWindow();
    ASSERT_TRUE(shown);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(shown));
    const int screenHeight = shown->screen()->geometry().height();
    EXPECT_EQ(shown->geometry(), QRect(300, screenHeight - 150, 800, 100));
    EXPECT_EQ(LQGlobalConfiguration::desktopLyricFontSize(), 30); // the first size changes nothing
    EXPECT_TRUE(window.isActiveWindow());

    LQGlobalConfiguration::setDesktopLyricFontSize(25);
    center.post(LQLyricStyleDidChangeNotification);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !fontSizes.isEmpty(); }));
    EXPECT_EQ(fontSizes.last(), 24);
    EXPECT_EQ(LQGlobalConfiguration::desktopLyricFontSize(), 24);
    EXPECT_EQ(shown->geometry().bottomLeft(), QPoint(300, screenHeight - 51));

    shown->move(200, 100);
    LQLyric::toggleDesktopLyricWindow();
    EXPECT_TRUE(LQLyric::desktopLyricHidden());
    EXPECT_THAT(hidden, ElementsAre(false, true));
    const QRectF kept = LQGlobalConfiguration::desktopLyricFrame();
    EXPECT_EQ(kept.topLeft(), QPointF(200, screenHeight - 100 - shown->height()));

    LQLyric::toggleDesktopLyricWindow();
    EXPECT_EQ(shown->pos(), QPoint(200, 100));
    shown->move(250, 100);
    emit platform::ApplicationLifecycle::instance().willTerminate();
    EXPECT_EQ(LQGlobalConfiguration::desktopLyricFrame().x(), 250);
    LQLyric::dismissDesktopLyricWindow();

    LQGlobalConfiguration::setDesktopLyricFontSize(44); // while it is away
    LQLyric::showDesktopLyricWindow();
    EXPECT_EQ(shown->size(), windowSizeForFontSize(44));
    shown->move(5000, 100); // on a screen that has gone
    emit qGuiApp->screenRemoved(shown->screen());
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown->x() == 300; }));
    LQLyric::dismissDesktopLyricWindow();
}

// KDE would hide it whenever another program is in use.
TEST_F(DesktopLyricTest, HangsOffNoOtherWindow) {
    for (const char* const time : {"first", "second"}) {
        LQLyric::showDesktopLyricWindow();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(lyricWindow()));
        EXPECT_FALSE(isTransient(lyricWindow())) << time;
        LQLyric::dismissDesktopLyricWindow();
    }
}

// Tiling window managers give any other half of the screen.
TEST_F(DesktopLyricTest, ComesWithAFixedSizeAndCanBeResizedOnceItIsThere) {
    LQLyric::showDesktopLyricWindow();
    const QWindow* const shown = lyricWindow()->windowHandle();
    EXPECT_EQ(shown->minimumSize(), lyricWindow()->size());
    EXPECT_EQ(shown->maximumSize(), lyricWindow()->size());
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return shown->minimumSize() == minSize && shown->maximumSize() == maxSize; }));
    LQLyric::dismissDesktopLyricWindow();
}

TEST_F(DesktopLyricTest, StaysWhereItWasThoughTheDesktopMovesItEachTime) {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Paint && !std::exchange(hasMoved, true))
                lyricWindow()->move(lyricWindow()->pos() + QPoint(2, 16)); // as i3 does by itself
            return false;
        }
        bool hasMoved = false;
    } desktop;
    LQLyric::showDesktopLyricWindow();
    const QPointF place = LQGlobalConfiguration::desktopLyricFrame().topLeft();
    LQLyric::dismissDesktopLyricWindow();
    lyricWindow()->installEventFilter(&desktop);
    LQLyric::showDesktopLyricWindow();
    EXPECT_TRUE(QTest::qWaitFor([] { return lyricWindow()->windowHandle()->maximumSize() == maxSize; }));
    EXPECT_TRUE(desktop.hasMoved);
    LQLyric::dismissDesktopLyricWindow();
    EXPECT_EQ(LQGlobalConfiguration::desktopLyricFrame().topLeft(), place);
}

// By a global key it may come while another program has the keyboard.
TEST_F(DesktopLyricTest, LeavesThePlayBarFreeWhicheverWindowIsActive) {
    LQGlobalConfiguration::setDesktopLyricFrame({});
    QWidget mainWindow;
    mainWindow.setGeometry(180, mainWindow.screen()->geometry().height() - 800, 1080, 740);
    LQLyric::setMainWindow(&mainWindow);
    LQLyric::showDesktopLyricWindow();
    EXPECT_FALSE(lyricWindow()->geometry().intersects(mainWindow.geometry().adjusted(0, 740 - 72, 0, 0)));
    LQLyric::dismissDesktopLyricWindow();
}
