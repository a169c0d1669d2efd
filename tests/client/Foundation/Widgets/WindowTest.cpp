/*
 * Checks dialogs, panels, messages, progress panels and remembered window places on a running
 * event loop. A modal window holds the test inside the call that shows it, so what should happen
 * meanwhile is queued with whenModal() first and runs in the window's own loop. Each test starts
 * with an active main_ window, which messages and dialogs are expected to belong to. A message
 * outlasts the call that shows it, so it is removed or waited for before a test ends, except in
 * the last one.
 */
#include "OnScreen.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/Base/LQPanGesture.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/HUD/LQProgressHUD.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Href/LQHref.h"
#include "Widgets/Window/LQModalWindow.h"
#include "Widgets/Window/WindowPlace.h"
#include "platform/NotificationCenter.h"

#include <QAccessible>
#include <QApplication>
#include <QElapsedTimer>
#include <QScrollArea>
#include <QScrollBar>
#include <QSemaphore>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

QWidget* modal() {
    return QApplication::activeModalWidget();
}

// Finds a button by its title among children of the given class, and returns null when there is
// none; tests also use that to show that a button is absent.
template <class Button>
Button* buttonOf(const QWidget* window, const QString& title) {
    for (auto* const button : window->findChildren<Button*>())
        if (button->title() == title)
            return button;
    return nullptr;
}

// Does this as soon as the calling test sits in a modal window's loop.
void whenModal(const std::function<void()>& action) {
    // Tries again at each turn of the event loop until a modal window is there. The action is
    // copied because this call returns long before it runs, but what it captures by reference must
    // live until then. If no dialog opens, it stays queued and meets the next one.
    QTimer::singleShot(0, qApp, [action] {
        if (modal())
            action();
        else
            whenModal(action);
    });
}

QWidget* sizedView() {
    auto* const view = new QWidget;
    view->resize(200, 120);
    return view;
}

class WindowTest : public testing::Test {
protected:
    // Waits for the window to be active, since many checks ask which window has the keyboard. A
    // failure here keeps the test's body from running.
    void SetUp() override {
        main_.setGeometry(200, 100, 900, 700);
        main_.show();
        main_.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&main_));
    }
    QWidget main_;
};

TEST_F(WindowTest, TipsWithAnActionHaveTwoButtonsAndRunItBeforeReturning) {
    QStringList order;
    whenModal([&] {
        const QWidget* const window = modal();
        const auto* const cancel = buttonOf<LQSecondaryButton>(window, "取消");
        auto* const confirm = buttonOf<LQPrimaryButton>(window, "播放");
        ASSERT_TRUE(cancel && confirm);
        // Two buttons of 168 with a gap of 24 between margins of 40: 40 + 168 + 24 + 168 + 40 =
        // 440.
        EXPECT_EQ(confirm->parentWidget()->size(), QSize(440, 374));
        EXPECT_EQ(cancel->geometry(), QRect(40, 286, 168, 48));
        EXPECT_EQ(confirm->geometry(), QRect(232, 286, 168, 48));
        QTest::mouseClick(confirm, Qt::LeftButton);
    });
    // The action runs after the dialog has closed but before showTips() returns, so it may open
    // windows of its own.
    LQAlert::showTips("message", "title", "播放", [&] {
        order << "action";
        EXPECT_FALSE(modal()) << "the alert is gone by now";
    });
    order << "returned";
    EXPECT_THAT(order, ElementsAre("action", "returned"));
}

TEST_F(WindowTest, TipsWithoutAnActionHaveOneButtonAndTheKeyboardAnswersThem) {
    whenModal([] {
        auto* const confirm = buttonOf<LQPrimaryButton>(modal(), "好");
        ASSERT_TRUE(confirm);
        // A single button is centred: 80 + 280 + 80 = 440.
        EXPECT_EQ(confirm->geometry(), QRect(80, 286, 280, 48));
        EXPECT_FALSE(buttonOf<LQSecondaryButton>(modal(), "取消"));
        // The key goes to the button's parent, so it is the dialog that has to answer Return,
        // whichever child has the focus.
        QTest::keyClick(confirm->parentWidget(), Qt::Key_Return);
    });
    LQAlert::showTips("message", "title", "好", {});
    EXPECT_FALSE(modal());
}

TEST_F(WindowTest, NewsRunTheirCloseActionOnceWhenClosed) {
    int closed = 0, confirmed = 0;
    // Clicks the toolbar button of the window, which is neither of the two titled ones, so only
    // the close action may run.
    whenModal([] { QTest::mouseClick(modal()->findChild<LQToolbarButton*>(), Qt::LeftButton); });
    LQAlert::showNews(
        "message", "title", "以后", "更新", [&] { ++confirmed; }, [&] { ++closed; });
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(confirmed, 0);
}

TEST_F(WindowTest, ADialogComesBackFromAScreenThatHasGone) {
    whenModal([&] {
        // Puts the dialog far outside and announces the loss of its screen by hand, as a test
        // can't unplug one. The dialog must return to where it overlaps the main window.
        modal()->move(5000, 0);
        emit qGuiApp->screenRemoved(modal()->screen());
        EXPECT_TRUE(QTest::qWaitFor([&] { return main_.geometry().intersects(modal()->geometry()); }));
        modal()->close();
    });
    LQAlert::showTips("message", "title", "好", {});
}

TEST_F(WindowTest, ClosingAnInnerDialogLeavesTheOuterWaiting) {
    QStringList order;
    LQWindow outer(LQWindow::Modal);
    outer.setContentView(sizedView());
    // The outer show() blocks, and this runs inside its loop. The inner show() then blocks within
    // it, so "inner" is noted before "outer".
    whenModal([&] {
        // The outer window is already modal, so this runs at the first turn of the inner loop and
        // must find the inner dialog there.
        whenModal([&] {
            if (modal() == &outer)
                FAIL() << "the inner dialog should be on top";
            modal()->close();
        });
        LQWindow inner(LQWindow::Modal);
        inner.setContentView(sizedView());
        inner.show();
        order << "inner";
        // The end of the inner loop must not end the outer one, which waits until it is closed
        // itself.
        EXPECT_TRUE(outer.isVisible());
        outer.close();
    });
    outer.show();
    order << "outer";
    EXPECT_THAT(order, ElementsAre("inner", "outer"));
}

TEST_F(WindowTest, AWindowThatRefusesStaysOpen) {
    bool allowed = false;
    LQModalWindow window;
    auto* const view = new QWidget;
    view->resize(300, 200);
    view->setWindowTitle("登录");
    window.setContentView(view);
    // Asked at every attempt to close; while it answers false the window stays and show() goes on
    // waiting.
    window.setWindowShouldClose([&] { return allowed; });
    whenModal([&] {
        auto* const close = window.findChild<LQToolbarButton*>();
        QTest::mouseClick(close, Qt::LeftButton);
        EXPECT_TRUE(window.isVisible());
        allowed = true;
        QTest::mouseClick(close, Qt::LeftButton);
        EXPECT_FALSE(window.isVisible());
    });
    window.show();
}

TEST_F(WindowTest, AFramedViewHasRoundCornersToo) {
    LQModalWindow window;
    // The window rounds its own frame, and the content must follow, or its square corners would
    // cover the round ones.
    auto* const view = new LQSecondaryBackgroundView;
    window.setContentView(view);
    EXPECT_GT(view->cornerRadius(), 0);
}

TEST_F(WindowTest, APanelFollowsItsParentAndHearsOfIt) {
    QStringList heard;
    LQWindow panel;
    panel.setContentView(sizedView());
    panel.setParentWindow(&main_);
    panel.setParentWindowDidResize([&] { heard << "resized"; });
    panel.setParentWindowDidBecomeKeyWindow([&] { heard << "key"; });
    panel.move(400, 300);
    panel.show();
    // A window also counts as active with its parent.
    ASSERT_TRUE(QTest::qWaitFor([&] { return QGuiApplication::focusWindow() == panel.windowHandle(); }));
    // Only the resize is reported as one. The move takes the panel along by the same distance: 400
    // + 30 and 300 + 20.
    main_.resize(800, 600);
    main_.move(main_.pos() + QPoint(30, 20));
    EXPECT_EQ(panel.pos(), QPoint(430, 320));
    // Giving the keyboard back to the parent is what the second callback hears of. The exact list
    // shows that each came once.
    main_.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return heard.size() > 1; }));
    EXPECT_THAT(heard, ElementsAre("resized", "key"));
}

TEST_F(WindowTest, AnAnimatedWindowClosesAfterItsDismissal) {
    QStringList order;
    LQWindow panel;
    panel.setContentView(sizedView());
    panel.setParentWindow(&main_);
    panel.setControllerAnimator(
        {[&](QWidget*) { order << "present"; }, [&](QWidget*) { order << "dismiss"; }});
    panel.show();
    panel.close();
    // close() only starts the dismissal; the window is hidden later from the event loop, and then
    // lets go of its parent too.
    EXPECT_TRUE(panel.isVisible());
    ASSERT_TRUE(QTest::qWaitFor([&] { return !panel.isVisible(); }));
    EXPECT_FALSE(panel.parentWindow());
    EXPECT_THAT(order, ElementsAre("present", "dismiss"));
}

TEST_F(WindowTest, AnAnimatedWindowDoesNotKeepTheApplicationFromEnding) {
    LQWindow panel;
    panel.setContentView(sizedView());
    // Nothing to present and an empty dismissal are enough to make the window an animated one.
    panel.setControllerAnimator({.present = {}, .dismiss = [](QWidget*) {}});
    panel.show();
    // quit() first asks the open windows to close, and one that declines would call it off. An
    // animated window puts off its closing, so it has to be told apart here.
    QTimer::singleShot(0, qApp, &QApplication::quit);
    // Ends a loop that would otherwise never return, with 1 in place of the expected 0. It belongs
    // to the panel, so it can't fire after this test.
    QTimer::singleShot(30'000, &panel, [] { QApplication::exit(1); });
    EXPECT_EQ(QApplication::exec(), 0);
}

// Takes the first visible top-level LQWindow that isn't modal. A panel that a test shows itself
// would match too; main_ is a plain widget and never does.
QWidget* toast() {
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && qobject_cast<LQWindow*>(window) && !window->isModal())
            return window;
    return nullptr;
}

TEST_F(WindowTest, AMessageOutlivesTheDialogThatItComesFrom) {
    // The message is shown once when the dialog has just closed but its loop hasn't returned, and
    // once while it is still open. Both times it must end up with the main window.
    for (const bool afterClosing : {true, false}) {
        LQWindow dialog(LQWindow::Modal);
        dialog.setContentView(sizedView());
        whenModal([&] {
            ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &dialog; }));
            if (afterClosing)
                dialog.close();
            LQToast::show("登录成功", 60);
            dialog.close();
        });
        dialog.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&main_));
        ASSERT_TRUE(toast()) << afterClosing;
        EXPECT_EQ(static_cast<LQWindow*>(toast())->parentWindow(), &main_) << afterClosing;
        // An empty message with no time removes the one that is showing.
        LQToast::show("", 0);
        ASSERT_TRUE(QTest::qWaitFor([] { return !toast(); }));
    }
}

TEST_F(WindowTest, AMessageComesWhenASheetHasJustGone) {
    LQWindow sheet(LQWindow::Modal); // which nobody waits for
    sheet.setContentView(sizedView());
    sheet.setParentWindow(&main_);
    // Calls the show() of QWidget, as that of LQWindow would wait here until the sheet is closed.
    static_cast<QWidget&>(sheet).show();
    QApplication::setActiveWindow(nullptr); // the desktop hasn't brought the keyboard there yet
    sheet.close();
    // With no active window, the key window is found through the parent of the sheet.
    EXPECT_EQ(LQWindow::keyWindow(), &main_);
}

TEST_F(WindowTest, OnlyTheLastMessageWaitsForAKeyboardThatIsExpected) {
    // Three cases: no keyboard expected, expected only after the message, and expected before two
    // more messages. Only in the last one does a message appear.
    for (const auto& [isExpected, comesAfter] :
         {std::pair(false, false), std::pair(true, false), std::pair(true, true)}) {
        // Without a visible main window nobody has the focus, so a message has no window to appear
        // on.
        main_.hide();
        ASSERT_TRUE(QTest::qWaitFor([] { return !QGuiApplication::focusWindow(); }));
        LQToast::show("网络错误", 60); // to nobody
        // Counts for messages that come later; the one above is already lost.
        if (isExpected)
            LQToast::expectKeyboard();
        if (comesAfter)
            for (const char* message : {"不支持导入该类型", "这个文件夹里没有歌曲"})
                LQToast::show(message, 60);
        EXPECT_FALSE(toast());
        main_.show();
        main_.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&main_));
        // Leaves time for a message that shouldn't come, so that its absence means something.
        QTest::qWait(100);
        ASSERT_EQ(toast() != nullptr, comesAfter);
    }
    // Of the two messages that waited, the later has replaced the earlier.
    EXPECT_EQ(toast()->findChild<LQView*>()->accessibleName(), "这个文件夹里没有歌曲");
    LQToast::show("", 0);
    ASSERT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, AMessageLastsFromWhenItIsSeen) {
    LQToast::show("不支持导入该类型", 0.3);
    // Blocks the event loop for longer than the message's 0.3 seconds. Time in which it could not
    // be painted must not count, so it is still there afterwards.
    QThread::msleep(500); // the first page is being loaded
    QTest::qWait(100);
    EXPECT_TRUE(toast());
    ASSERT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, ANewToastReplacesTheOldOneAndItsTime) {
    QElapsedTimer time;
    time.start();
    LQToast::show("已添加到我喜欢", 0.5);
    ASSERT_TRUE(toast());
    // Centred on the main window; the 2 pixels allow for rounding when sizes are halved.
    EXPECT_LE((toast()->geometry().center() - main_.geometry().center()).manhattanLength(), 2);
    // The second message comes after 0.3 seconds and gets its full 0.5, so the last one goes no
    // earlier than 0.8. The timer of the first must not take it away at 0.5.
    QTimer::singleShot(300, [] { LQToast::show("已取消", 0.5); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return !toast(); }));
    EXPECT_GE(time.elapsed(), 800);
    EXPECT_EQ(QApplication::activeWindow(), &main_) << "a message never takes the keyboard";
}

// Wayland gives it the keyboard although it declines.
TEST_F(WindowTest, AToastWithTheKeyboardStandsForItsWindow) {
    LQToast::show("已添加到我喜欢", 60);
    ASSERT_TRUE(toast());
    // Makes the message the active window by force. The key window must still be the one it
    // belongs to, or the next message would be attached to a message about to go.
    QApplication::setActiveWindow(toast());
    ASSERT_EQ(LQWindow::keyWindow(), &main_);
    LQToast::show("已取消", 0.1);
    ASSERT_TRUE(toast());
    EXPECT_EQ(toast()->findChild<LQView*>()->accessibleName(), "已取消");
    EXPECT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, AToastWithTheKeyboardMakesWayWhenItsDialogIsGone) {
    {
        // The scope destroys the dialog while its message, which also holds the keyboard, is still
        // on the screen. The next message has to find the main window without help from either.
        LQWindow dialog(LQWindow::Modal);
        dialog.setContentView(sizedView());
        whenModal([&] {
            EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &dialog; }));
            LQToast::show("验证码已发送", 60);
            QApplication::setActiveWindow(toast());
            dialog.close();
        });
        dialog.show();
    }
    LQToast::show("登录成功", 0.1);
    ASSERT_TRUE(toast());
    EXPECT_EQ(static_cast<LQWindow*>(toast())->parentWindow(), &main_);
    EXPECT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, PanelsStayOnTheScreen) {
    const QRect screen = main_.screen()->availableGeometry();
    // Leaves only a corner of the main window on the screen: at (-850, -600) with a size of 900 by
    // 700, 50 by 100 pixels remain. Its centre lies outside, so a panel centred there has to be
    // moved back in.
    for (const QPoint corner : {QPoint(-850, -600), screen.bottomRight() - QPoint(50, 100)}) {
        main_.move(corner);
        ASSERT_TRUE(QTest::qWaitFor([&] { return main_.pos() == corner; }));
        LQToast::show("已添加到我喜欢", 60);
        ASSERT_TRUE(toast());
        EXPECT_TRUE(screen.contains(toast()->geometry()));
        // Queued before showTips(), which returns only when the dialog has been closed.
        whenModal([&] {
            EXPECT_TRUE(screen.contains(modal()->geometry()));
            modal()->close();
        });
        LQAlert::showTips("message");
    }
    LQToast::show("", 0);
    ASSERT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, LongNewsScrollAboveTheirButtons) {
    whenModal([] {
        const QRect screen = modal()->screen()->availableGeometry();
        EXPECT_TRUE(screen.contains(modal()->geometry()));
        auto* const text = modal()->findChild<QScrollArea*>();
        QScrollBar* const bar = text->verticalScrollBar();
        EXPECT_GT(bar->maximum(), 1000);
        // The text must be able to take the focus, so that a long one can be read with the
        // keyboard alone.
        text->setFocus();
        QTest::keyClick(text, Qt::Key_PageDown);
        EXPECT_GT(bar->value(), 0);
        QTest::mouseClick(buttonOf<LQPrimaryButton>(modal(), "更新"), Qt::LeftButton);
    });
    LQAlert::showNews(QString("· 修复了一些问题\n").repeated(200), "发现新版本", "以后", "更新", {}, {});
    whenModal([] {
        // A short text fits, which leaves the scroll bar no range.
        EXPECT_EQ(modal()->findChild<QScrollArea*>()->verticalScrollBar()->maximum(), 0);
        modal()->close();
    });
    LQAlert::showNews("· 修复了一些问题", "发现新版本", "以后", "更新", {}, {});
}

TEST_F(WindowTest, AssistiveToolsKnowMessagesAndDialogs) {
    // The pair that assistive tools go by: what kind of thing it is, and the name they read out.
    const auto describe = [](QWidget* widget) {
        const auto* const view = QAccessible::queryAccessibleInterface(widget);
        return std::pair(view->role(), view->text(QAccessible::Name));
    };
    LQToast::show("登录成功", 0.1);
    EXPECT_EQ(describe(static_cast<LQWindow*>(toast())->contentView()),
              std::pair(QAccessible::AlertMessage, QString("登录成功")));
    LQErrorTipsLabel tips;
    tips.setText("密码错误");
    EXPECT_EQ(describe(&tips), std::pair(QAccessible::AlertMessage, QString("密码错误")));
    whenModal([&] {
        // A dialog is named by its title, a message and an error label by their text.
        EXPECT_EQ(describe(modal()), std::pair(QAccessible::Dialog, QString("发现新版本")));
        modal()->close();
    });
    LQAlert::showTips("message", "发现新版本", "好", {});
    ASSERT_TRUE(QTest::qWaitFor([] { return !toast(); }));
}

TEST_F(WindowTest, TheProgressPanelWaitsForItsWorkWithoutBusyness) {
    QStringList order;
    const auto hud = LQProgressHUD::hudWithImage({}, "正在迁移");
    hud->setMinimumShowingDuration(0.25);
    // The panel refuses to be closed by hand while its work is going on.
    whenModal([] { EXPECT_FALSE(modal()->close()); });
    QElapsedTimer time;
    time.start();
    // The work runs on another thread while this call waits in a modal loop, so the main thread
    // reads the order only after both handlers are done.
    hud->beginModalWithHandler(
        [&] {
            EXPECT_NE(QThread::currentThread(), qApp->thread());
            order << "work";
            throw std::runtime_error("a failing handler ends the panel too");
        },
        [&] { order << "end"; });
    // 250 milliseconds are the minimum set above, the other 250 the time the panel takes to
    // appear.
    EXPECT_GE(time.elapsed(), 500); // the minimum and the appearance
    EXPECT_THAT(order, ElementsAre("work", "end"));
    EXPECT_FALSE(modal());
}

TEST_F(WindowTest, QuittingWaitsForTheWorkOfAProgressPanel) {
    // Holds the work back until quitting has begun, so the order of events doesn't depend on
    // speed.
    QSemaphore quitting;
    bool finished = false;
    const auto quit = [&] {
        QCoreApplication::exit();
        // This timer fires on the main thread, so the panel has to go on handling events after
        // exit(). If it blocked there, the work would never be released.
        QTimer::singleShot(50, qApp, [&] { quitting.release(); });
    };
    const auto work = [&] {
        quitting.acquire();
        finished = true;
    };
    QTimer::singleShot(0, qApp, [&] {
        // Queued before the call that blocks, so that it runs inside the panel's loop.
        QTimer::singleShot(0, qApp, quit);
        LQProgressHUD::hudWithImage({}, "正在迁移")->beginModalWithHandler(work, {});
        // The call may return only after the work has ended, though the application is already
        // quitting; the work uses variables of this test by reference.
        EXPECT_TRUE(finished);
    });
    QApplication::exec();
}

TEST_F(WindowTest, AnOpenProgressPanelIsSeenBeforeItGoes) {
    const auto hud = LQProgressHUD::hudWithImage({}, "加载中");
    hud->setMinimumShowingDuration(0.2);
    hud->showAnimated(false);
    bool done = false;
    // Asked to go at once, but the minimum of 0.2 seconds keeps the panel, and the callback waits
    // for its real end.
    hud->dismissAnimated(false, [&] { done = true; });
    EXPECT_FALSE(done);
    ASSERT_TRUE(QTest::qWaitFor([&] { return done; }));
    // The handle turns null by itself when the panel is destroyed.
    ASSERT_TRUE(QTest::qWaitFor([&] { return hud.isNull(); }));
}

TEST_F(WindowTest, AProgressPanelsPictureMovesWhileItIsSeen) {
    // Counts the timer events of the panel's parts, which drive the moving picture. Returning
    // false lets each event through to its widget.
    struct Frames : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            count += event->type() == QEvent::Timer;
            return false;
        }
        int count = 0;
    } frames;
    const auto hud = LQProgressHUD::hudWithImage("similar-searching", "正在寻找");
    hud->showAnimated(false);
    // Kept in a variable because the iterator found below points into this list.
    const auto widgets = QApplication::allWidgets();
    const auto panel = std::ranges::find(widgets, "正在寻找", &QWidget::accessibleName);
    ASSERT_NE(panel, widgets.end());
    for (QWidget* const part : (*panel)->findChildren<QWidget*>())
        part->installEventFilter(&frames);
    const auto picture = [&] { return (*panel)->grab().toImage(); };
    const QImage first = picture();
    // Ticks alone aren't enough: the painted picture must differ from the first one too.
    EXPECT_TRUE(QTest::qWaitFor([&] { return frames.count > 2 && picture() != first; }));

    QWindow* const window = (*panel)->window()->windowHandle();
    setOnScreen(*window, false);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !window->isExposed(); }));
    // Reset only when the window is no longer exposed, so ticks from before that moment aren't
    // counted. After it there must be none, as nobody sees the picture.
    frames.count = 0;
    QTest::qWait(100);
    EXPECT_EQ(frames.count, 0);
    setOnScreen(*window, true);
    EXPECT_TRUE(QTest::qWaitFor([&] { return frames.count > 0; }));
    hud->dismissAnimated(false);
}

TEST_F(WindowTest, ControlsFollowTheirHref) {
    QStringList heard;
    QObject observer;
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, LQHrefDidClickNotification, [&](const platform::Notification& note) {
            heard << "posted " + note.userInfo[LQHrefKey].toString();
        });
    LQCommon::registerHrefClickHandler([&](QObject*, const QString& href) { heard << "ran " + href; });
    LQPrimaryButton button("x");
    LQHref::set(&button, "pelora://old");
    // Replaces the old address instead of adding a second one, so a click reports just this one.
    LQHref::set(&button, "pelora://song?id=1");
    button.click();
    // The handler holds a reference to a local list, so it is taken away before the test returns.
    // The notification is posted before the handler runs.
    LQCommon::registerHrefClickHandler({});
    EXPECT_THAT(heard, ElementsAre("posted pelora://song?id=1", "ran pelora://song?id=1"));
}

TEST_F(WindowTest, ADraggedViewStaysInsideItsParent) {
    QWidget view(&main_);
    view.setGeometry(100, 100, 100, 50);
    view.show();
    LQPanGesture::addInsideOfSuperBounds(&view);
    // The move says that the left button is held, and its global position is computed before the
    // view starts to move.
    const auto dragBy = [&](QPoint way) {
        QTest::mousePress(&view, Qt::LeftButton, {}, {10, 10});
        QMouseEvent move(QEvent::MouseMove, QPointF(10, 10) + way, view.mapToGlobal(QPointF(10, 10) + way),
                         Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&view, &move);
        QTest::mouseRelease(&view, Qt::LeftButton);
    };
    dragBy({20, 30});
    EXPECT_EQ(view.pos(), QPoint(120, 130));
    dragBy({-5000, -5000});
    EXPECT_EQ(view.pos(), QPoint(0, 0));
    dragBy({5000, 5000});
    // The far corner is the parent's size less the view's own 100 by 50.
    EXPECT_EQ(view.pos(), QPoint(main_.width() - 100, main_.height() - 50));
}

TEST_F(WindowTest, ComesUpWhereItWasPutThoughTheDesktopMovesItEachTime) {
    QWidget window;
    window.setGeometry(100, 100, 200, 100);
    new WindowPlace(&window);
    // Plays a desktop that shifts the window just after it is shown. This shift must not be taken
    // for a wish of the user, while a move after the wait counts as one.
    const auto comeUp = [&] {
        window.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
        window.move(window.pos() + QPoint(2, 16)); // as i3 does by itself
        QTest::qWait(300);
        QCoreApplication::processEvents(); // on a crowded machine the wait may end first
    };
    // If the shift were remembered, it would add up: after three rounds the window would stand at
    // (106, 148).
    for (int time = 0; time < 3; ++time) {
        comeUp();
        window.close();
        EXPECT_EQ(window.pos(), QPoint(100, 100)) << time;
    }
    comeUp();
    window.move(300, 200); // by the listener
    window.close();
    EXPECT_EQ(window.pos(), QPoint(300, 200));
}

TEST_F(WindowTest, IsMaximizedAgainAfterFullScreenThoughItWasClosedMeanwhile) {
    QWidget window;
    new WindowPlace(&window);
    window.showMaximized();
    // Replaces the whole state, so the window's own flags no longer say that it was maximized;
    // WindowPlace has to remember it through close() and show().
    window.setWindowState(Qt::WindowFullScreen); // all that some desktops tell of then
    window.close();
    window.show();
    EXPECT_TRUE(window.isFullScreen());
    window.setWindowState(Qt::WindowNoState);
    EXPECT_TRUE(window.isMaximized());
    // The memory is used up by the first return, so this time the window becomes a normal one.
    window.setWindowState(Qt::WindowNoState);
    EXPECT_FALSE(window.isMaximized());
}

TEST_F(WindowTest, GoesBackToItsPlaceThoughTheDesktopLeavesItAsLargeAsTheScreen) {
    const QRect place(100, 100, 400, 300);
    QWidget window;
    window.setGeometry(place);
    window.setMinimumSize(200, 100);
    new WindowPlace(&window);
    window.show();
    window.setWindowState(Qt::WindowMaximized);
    // Gives the native window the size of the whole screen, which it would keep after leaving the
    // maximized state.
    window.windowHandle()->setGeometry(window.screen()->geometry());
    // The minimum of 200 by 100 turning into 1 by 1 is the sign to wait for before the state is
    // changed back.
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.minimumSize() == QSize(1, 1); })) << "stands still";
    window.setWindowState(Qt::WindowNoState); // all that IceWM does then
    // Both position and size must return, not just the state.
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.geometry() == place; }));
}

// It is the program that fails: it crashes at its end when one of them doesn't go in time.
TEST_F(WindowTest, PanelsMayStandWhenTheApplicationEnds) {
    // Shown for 60 seconds, so that it is still open when the test returns. Nothing is checked
    // here, as the outcome shows only when the program ends.
    LQToast::show("再见", 60);
    LQProgressHUD::hudWithImage({}, "正在迁移")->showAnimated(false);
}

} // namespace
