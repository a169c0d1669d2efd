#include "platform/TextSize.h"

#include "../support/TextSize.h"

#include <QApplication>
#include <QScreen>
#include <QTest>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

test::TextSize& desktop() {
    static test::TextSize size;
    return size;
}

// Up to its last pixels, which the desktop shows only of a window that has them.
bool isShown(const QWidget& window) {
    const auto isRed = [&](QPoint at) {
        at = window.mapToGlobal(at);
        return window.screen()->grabWindow(0, at.x(), at.y(), 1, 1).toImage().pixelColor(0, 0) == Qt::red;
    };
    return isRed({1, 1}) && isRed(window.rect().bottomRight() - QPoint(1, 1));
}

class TextSize : public testing::Test {
protected:
    static void SetUpTestSuite() { platform::followTextSize(); }
};

} // namespace

void beforeApplication() {
    desktop();
}

TEST_F(TextSize, EveryWindowKeepsItsLayout) {
    QWidget normal, closed, maximised;
    const std::pair<QWidget*, QRect> places[] = {
        {&normal, {200, 100, 200, 100}}, {&closed, {200, 300, 200, 100}}, {&maximised, {0, 500, 1600, 300}}};
    for (const auto& [window, place] : places) {
        window->setWindowFlags(Qt::Window | Qt::FramelessWindowHint);
        window->setPalette(Qt::red);
        window->setGeometry(place);
        window->setMask(window->rect());
        if (window == &maximised)
            window->setWindowState(Qt::WindowMaximized);
        window->show();
        window->windowHandle()->setGeometry(place); // as the desktop does with a maximised one
        ASSERT_TRUE(QTest::qWaitFor([&] { return isShown(*window); }));
    }
    for (const int percent : {150, 100}) {
        closed.hide();
        desktop().set(uint32_t(percent));
        ASSERT_TRUE(QTest::qWaitFor([&] { return normal.devicePixelRatio() * 100 == percent; }));
        closed.show();
        for (const QWidget* const window : {&normal, &closed})
            EXPECT_TRUE(QTest::qWaitFor([&] { return isShown(*window); })) << percent;
        EXPECT_EQ(normal.size(), QSize(200, 100));
        EXPECT_EQ(maximised.width(), qRound(1600 * 100. / percent)) << "the desktop has chosen its pixels";
    }
}

TEST_F(TextSize, AHiddenWindowComesBackWhereItsOwnerPutsIt) {
    QWidget window;
    const QPoint corner(300, 250); // of the screen's room, say
    QObject::connect(window.screen(), &QScreen::availableGeometryChanged, &window,
                     [&] { window.move(corner); });
    window.show();
    window.hide();
    for (const int percent : {150, 100}) {
        window.windowHandle()->setPosition(0, 0);
        QCursor::pos(); // an answer of the display, after the one about the window
        QCoreApplication::processEvents();
        desktop().set(uint32_t(percent));
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.windowHandle()->position() == corner; })) << percent;
        EXPECT_EQ(window.pos(), corner);
    }
}
