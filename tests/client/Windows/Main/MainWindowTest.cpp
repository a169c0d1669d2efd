/*
 * Puts the main window together from real sidebar, navigation bar and play bar around an empty
 * page, and checks layout, keyboard focus, the play list's side window, the immersive player,
 * menus, drags and window states. The fixture shows the window at its smallest size, from which
 * expected places are worked out. Sliding, activation and closing take time, so tests wait for
 * them. Focus tests first make the window active, because otherwise no widget really has the
 * keyboard.
 */
#include "Account/LQUser.h"
#include "Main/NavigationBar/LQNavigationVC.h"
#include "Main/Sidebar/LQMenuItemCell.h"
#include "Main/Sidebar/LQMenuVC.h"
#include "Main/Sidebar/LQMenuViewModel.h"
#include "Main/Window/LQMainContainerVC.h"
#include "Main/Window/LQMainWindow.h"
#include "PlayerViews/PlayBar/LQPlayerSliderBar.h"
#include "PlayerViews/PlayBar/LQPlayerView.h"
#include "PlayerViews/Queue/PlayListFoot.h"
#include "SongLists/LQSongCollectService.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/NotificationCenter.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDrag>
#include <QDragEnterEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Player : QWidget {
    explicit Player(int& closed) : closed(closed) {}
    void hideEvent(QHideEvent*) override { ++closed; } // which counts as leaving the page
    int& closed;
};

struct MainWindowTest : testing::Test {
    // Declared before window and so destroyed after it, as the sidebar within refers to it. The
    // same holds for closedPlayers, which a player may still count up while the window goes.
    LQMenuViewModel model{LQSongCollectService::globalService()};
    LQMenuVC* menu = new LQMenuVC(model);
    LQNavigationVC* navigation = new LQNavigationVC(new QLineEdit);
    QWidget* page = new QWidget;
    LQPlayerView* bar = new LQPlayerView;
    bool playing = false;
    // Turns null by itself when the container deletes the player.
    QPointer<QWidget> immersivePlayer;
    int playLists = 0;
    int closedPlayers = 0;
    LQMainWindow window;
    // The last two are makers, called when something is to open. The first may return null, which
    // means that there is no song to show; the second counts how often a play list was made.
    LQMainContainerVC* container = new LQMainContainerVC(
        {menu, navigation, page, bar,
         [this] { return immersivePlayer = playing ? new Player(closedPlayers) : nullptr; },
         [this] {
             ++playLists;
             return new QWidget;
         }});

    MainWindowTest() {
        window.setContentView(container);
        window.resize(944, 670);
        window.show();
    }

    // The container doesn't hand out its side window, so it is known by its type and its width of
    // 316. Null means that none is open.
    static QWidget* sideWindow() {
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (qobject_cast<LQWindow*>(widget) && widget->isVisible() && widget->width() == 316)
                return widget;
        return nullptr;
    }
    // Takes the first button of that name. A missing one fails the test, so a renamed button can't
    // pass unseen.
    static void click(QWidget* widget, const QString& accessibleName) {
        for (auto* const button : widget->findChildren<QAbstractButton*>())
            if (button->accessibleName() == accessibleName)
                return button->click();
        ADD_FAILURE() << "no button " << accessibleName.toStdString();
    }
};

} // namespace

TEST_F(MainWindowTest, EverythingHasItsPlace) {
    EXPECT_EQ(window.minimumSize(), QSize(944, 670));
    // The bar is 82 high but the sidebar ends 72 above the bottom, so the bar's top 10 pixels lie
    // over it. The page runs on behind bar and navigation.
    EXPECT_EQ(menu->geometry(), QRect(0, 0, 176, 670 - 72));
    EXPECT_EQ(page->geometry(), QRect(176, 0, 944 - 176, 670));
    EXPECT_EQ(navigation->geometry(), QRect(176, 0, 944 - 176, 80));
    EXPECT_EQ(bar->geometry(), QRect(0, 670 - 82, 944, 82));
}

// Tiling desktops and split screens make a window as narrow as they like.
TEST_F(MainWindowTest, NothingLiesOverSomethingElseInANarrowTile) {
    // Takes what Tab can reach and can be seen among the direct children. Parts of no width are
    // left out, as they cover nothing.
    const auto controls = [](const QWidget* part) {
        QList<QWidget*> seen = part->findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
        seen.removeIf([](const QWidget* one) {
            return !one->isVisible() || one->width() == 0 || !(one->focusPolicy() & Qt::TabFocus) ||
                   qobject_cast<const LQPlayerSliderBar*>(one); // it reaches over the bar's edge
        });
        return seen;
    };
    // Long texts press hardest on the room for the buttons.
    for (auto* const text : bar->findChildren<LQLabel*>())
        text->setText(u"第三个路口右转，然后一直往前走"_s);
    const QString nickname = u"一个名字很长很长的听众"_s;
    for (const bool isSignedIn : {false, true}) {
        navigation->updateViewWithUser(isSignedIn ? std::optional(nickname) : std::nullopt, {});
        for (int width = 944; width >= 250; --width) {
            // The container is resized and not the window, whose smallest width is 944.
            container->resize(width, 670);
            for (const QWidget* const part : std::initializer_list<QWidget*>{bar, navigation, menu}) {
                const auto seen = controls(part);
                // Each control must lie within its part and touch none of the others. ASSERT stops
                // at the first bad width, or hundreds more would be reported.
                for (const QWidget* const one : seen) {
                    ASSERT_TRUE(part->rect().contains(one->geometry())) << width << ' ' << one;
                    for (const QWidget* const other : seen)
                        ASSERT_TRUE(one == other || !one->geometry().intersects(other->geometry()))
                            << width << ": " << one->accessibleName().toStdString() << " and "
                            << other->accessibleName().toStdString();
                }
            }
            QStringList names;
            for (const QWidget* const one : controls(bar))
                names << one->accessibleName();
            // These four stay down to a width of 250. The volume may go below 360 and the play
            // list below 440, but not sooner.
            for (const QString& name : {u"上一首"_s, u"播放"_s, u"下一首"_s, u"静音"_s})
                ASSERT_TRUE(names.contains(name)) << width << name.toStdString();
            ASSERT_TRUE(names.contains(u"音量"_s) || width < 360) << width;
            ASSERT_TRUE(names.contains(u"播放列表"_s) || width < 440) << width;
        }
    }
}

TEST_F(MainWindowTest, ABurstOfTogglesOpensThePlayListOnce) {
    const auto opens = [] { return QTest::qWaitFor([] { return sideWindow() != nullptr; }); };
    const auto closes = [] { return QTest::qWaitFor([] { return !sideWindow(); }); };
    // Three toggles end with an open list, but it may be made just once; opening, closing and
    // opening again would make two.
    for (int i = 0; i < 3; ++i)
        container->showOrHiddenPlayList();
    ASSERT_TRUE(opens());
    EXPECT_EQ(playLists, 1);
    // right() of a QRect is the last pixel inside, hence the 1. The side window ends at 588, where
    // the bar begins.
    EXPECT_EQ(sideWindow()->geometry(),
              QRect(window.geometry().right() + 1 - 316, window.geometry().top(), 316, 670 - 82));
    // Behind the time above the play bar it goes on in the main window.
    const QPointer<PlayListFoot> foot = container->findChild<PlayListFoot*>();
    ASSERT_TRUE(foot);
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return foot->geometry() == QRect(944 - 316, 670 - 82, 316, 82 - 72); }));
    container->showOrHiddenPlayList();
    EXPECT_TRUE(closes());
    // The foot must be deleted along with the list, not just hidden.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !foot; }));

    container->showOrHiddenPlayList();
    ASSERT_TRUE(opens());
    window.resize(1000, 700);
    EXPECT_TRUE(closes());

    container->showOrHiddenPlayList();
    ASSERT_TRUE(opens());
    // Escape is for the side window, so it has to be active first.
    ASSERT_TRUE(QTest::qWaitForWindowActive(sideWindow()));
    QTest::keyClick(sideWindow(), Qt::Key_Escape);
    EXPECT_TRUE(closes());

    container->showOrHiddenPlayList();
    ASSERT_TRUE(opens());
    window.hide(); // a hot key for the mini window
    // Not waited for: when the main window hides, the list has to be gone at once, or it would
    // stay alone on the screen.
    EXPECT_FALSE(sideWindow());
}

TEST_F(MainWindowTest, TheImmersivePlayerNeedsASong) {
    container->showOrHiddenImmersivePlayerVC();
    EXPECT_FALSE(container->immersivePlayerPresented());
    playing = true;
    container->showOrHiddenImmersivePlayerVC();
    EXPECT_TRUE(container->immersivePlayerPresented());
    container->showOrHiddenImmersivePlayerVC(); // still sliding
    EXPECT_TRUE(container->immersivePlayerPresented());
    // Toggles during the slide are ignored, so this tries until one is taken. The wait ends with
    // the first success, and the player isn't opened again.
    EXPECT_TRUE(QTest::qWaitFor([&] {
        container->showOrHiddenImmersivePlayerVC();
        return !container->immersivePlayerPresented();
    }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return closedPlayers == 1; }));
}

TEST_F(MainWindowTest, TheImmersivePlayerGivesTheKeyboardBack) {
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    page->setFocusPolicy(Qt::StrongFocus);
    page->setFocus();
    playing = true;
    container->showOrHiddenImmersivePlayerVC();
    immersivePlayer->setFocus();
    // Makes sure that the keyboard had left the page, or the last check would hold without
    // anything being given back.
    ASSERT_NE(window.focusWidget(), page);
    container->hideImmersivePlayerVC();
    EXPECT_EQ(window.focusWidget(), page);
}

TEST_F(MainWindowTest, WhatLiesUnderTheImmersivePlayerIsOutOfReach) {
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    playing = true;
    container->showOrHiddenImmersivePlayerVC();
    // Backwards the way leads from the player to the bar's last control, so both directions are
    // tried. 30 steps are meant to go round more than once; the page, sidebar and navigation bar
    // must not turn up.
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
        immersivePlayer->setFocus();
        for (int i = 0; i < 30; ++i) {
            QTest::keyClick(window.focusWidget(), key);
            ASSERT_TRUE(bar->isAncestorOf(window.focusWidget())) << i;
        }
    }
}

TEST_F(MainWindowTest, NoButtonHasTheKeyboardByItself) {
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    navigation->findChild<QLineEdit*>()->setFocus();
    navigation->findChild<QLineEdit*>()->clearFocus(); // as Escape does
    QWidget other;
    other.show();
    for (const bool isHidden : {false, true}) {
        other.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        if (isHidden) { // what would get it back
            // While another window is active this is only remembered for the return. With the page
            // hidden, Qt has to look for someone else, and that must not be a button, or Space
            // would press it.
            page->setFocus();
            page->hide();
        }
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        EXPECT_FALSE(qobject_cast<QAbstractButton*>(window.focusWidget())) << isHidden;
    }
}

TEST_F(MainWindowTest, TheKeyboardFollowsTheSidebar) {
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    // Qt's Tab order is by default the order in which widgets are made. The rows that come with
    // signing in are made last, but must follow the rows above them.
    LQUser::currentUser().updateWithDictionary({{u"userId"_s, 7}}); // song lists follow, made later
    platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
    // Looked up after the notification, so that the new rows are included.
    const auto buttons = menu->findChildren<QAbstractButton*>();
    const auto isNamed = [](const QString& name) {
        return [name](const QAbstractButton* button) {
            return button->accessibleName() == name && button->isVisible();
        };
    };
    const auto purchases = std::ranges::find_if(buttons, isNamed(u"已购音乐"_s));
    ASSERT_TRUE(purchases != buttons.end());
    (*purchases)->setFocus();
    QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(window.focusWidget()->accessibleName(), u"新建歌单"_s);
    // The user is shared by all tests, so it is signed out again and the sidebar is told.
    LQUser::currentUser().updateWithDictionary({});
    platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
}

TEST_F(MainWindowTest, ARowsMenuMeansTheListThatWasClicked) {
    LQGroupMenuItem group(LQGroupMenuItem::MySongLists);
    const auto list = [&](const QString& name) {
        auto item = std::make_shared<LQMenuItem>(LQMenuItem::Entry, name, QString(), QUrl());
        group.addMenu(item);
        return item;
    };
    const auto clicked = list(u"clicked"_s), other = list(u"other"_s);
    QStringList deleted;
    // In the first round the cell gets another list while its menu is open; in the second the cell
    // is deleted under it.
    for (const bool goes : {false, true}) {
        // Null after the deletion in the timer, which makes the second delete do nothing.
        const QPointer<LQMenuItemCell> cell = new LQMenuItemCell(&window);
        cell->bindData(clicked);
        cell->show();
        QObject::connect(cell, &LQMenuItemCell::deleteCollect, &window,
                         [&](const LQMenuItemPtr& item) { deleted << item->title; });
        // The menu runs its own event loop inside sendEvent below, so the timer fires while it is
        // open. Closing it at the end lets sendEvent return.
        QTimer::singleShot(0, &window, [&] {
            auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            if (goes)
                delete cell;
            else
                cell->bindData(other); // rows have moved
            for (QAction* const action : menu->actions())
                if (action->text() == u"删除"_s)
                    action->trigger();
            menu->close();
        });
        QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {5, 5}, cell->mapToGlobal(QPoint(5, 5)));
        QApplication::sendEvent(cell, &rightClick);
        delete cell;
    }
    // One entry from two rounds: the list first clicked, not the one that moved in, and nothing
    // from a deleted cell.
    EXPECT_EQ(deleted, QStringList("clicked"));
}

TEST_F(MainWindowTest, ADoubleClickEnlargesTheWindowOnlyAtItsTop) {
    // This lies in the sidebar, while (600, 10) is in the top 80 pixels that the navigation bar
    // takes.
    QTest::mouseDClick(&window, Qt::LeftButton, {}, {100, 500}); // below the sidebar's rows
    EXPECT_FALSE(window.isMaximized());
    QTest::mouseDClick(&window, Qt::LeftButton, {}, {600, 10});
    EXPECT_TRUE(window.isMaximized());
}

TEST_F(MainWindowTest, TakesFilesFromOtherProgramsAlone) {
    // Sends the window a drag with a file in it, made by hand, and tells whether it was accepted.
    const auto isTaken = [&] {
        QMimeData file;
        file.setUrls({QUrl(u"file:///song.mp3"_s)});
        QDragEnterEvent event({500, 300}, Qt::CopyAction, &file, Qt::LeftButton, {});
        QApplication::sendEvent(&window, &event);
        return event.isAccepted();
    };
    // Starts as true, so the test also fails if the timer never got to ask.
    bool isOwnTaken = true;
    auto* const own = new QDrag(page);
    own->setMimeData(new QMimeData);
    // exec() blocks in a loop of its own until the drag ends. The timer asks from within it, while
    // the program's own drag is on, and then cancels.
    QTimer::singleShot(0, &window, [&] {
        isOwnTaken = isTaken();
        QDrag::cancel();
    });
    own->exec();
    EXPECT_FALSE(isOwnTaken);
    // The same file is taken once no drag of the program's own is going on.
    EXPECT_TRUE(isTaken());
}

TEST(LQMainWindow, OpensAgainInItsStateAndKnowsItsSize) {
    const QRect place(100, 50, 1000, 700);
    for (const Qt::WindowState state : {Qt::WindowMaximized, Qt::WindowFullScreen}) {
        LQMainWindow window;
        window.setGeometry(place);
        window.setWindowState(state);
        window.show();
        window.windowHandle()->setGeometry(window.screen()->geometry()); // as the desktop does
        ASSERT_TRUE(QTest::qWaitFor([&] { return window.size() == window.screen()->size(); }));
        // Set up after the first show, so it hears only what closing and opening again cause.
        QSignalSpy fullScreen(&window, &LQMainWindow::willEnterFullScreen);
        window.close();
        EXPECT_EQ(window.geometry(), place) << "the desktop takes this for the size to go back to";
        window.show();
        // The geometry went back to the normal one on closing, so the state has to be kept apart
        // from it.
        EXPECT_EQ(window.windowState(), state);
        EXPECT_TRUE(fullScreen.isEmpty()) << "it was all the time";
    }
}

TEST_F(MainWindowTest, TheKeyboardFollowsTheNavigationBar) {
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    navigation->findChild<QLineEdit*>()->setFocus();
    QStringList names;
    for (int i = 0; i < 3; ++i) {
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        const auto* const button = qobject_cast<QAbstractButton*>(window.focusWidget());
        ASSERT_TRUE(button);
        // The first button has a text and the others may have just an accessible name, so both are
        // joined.
        names << button->text() + button->accessibleName();
    }
    EXPECT_EQ(names, QStringList({"登录Pelora", "打开设置页面", "切换到迷你模式"}));

    QWidget* const before = window.focusWidget();
    // The container is taken out and put in again, not deleted, and must remember which of its
    // widgets had the keyboard.
    window.setContentView(new QWidget); // as for the full screen
    window.setContentView(container);
    EXPECT_EQ(window.focusWidget(), before);

    auto* const search = navigation->findChild<QLineEdit*>();
    search->setFocus();
    click(navigation, u"重新加载此页"_s);
    EXPECT_FALSE(search->hasFocus()) << "to reload ends typing";
}

TEST_F(MainWindowTest, ARowAsksForItsPage) {
    // The signals are compared in the order in which findChildren gives the rows, each with the
    // tab's number and a flag.
    QSignalSpy tabs(menu, &LQMenuVC::tabRequested);
    for (auto* const row : menu->findChildren<LQMenuItemCell*>())
        if (row->text() == u"最近播放"_s || row->text() == u"歌单"_s)
            QTest::keyClick(row, Qt::Key_Return);
    EXPECT_EQ(QList<QVariantList>(tabs), QList<QVariantList>({{2, false}, {6, true}}));
}

TEST_F(MainWindowTest, HistoryButtonsFollowTheHistory) {
    QSignalSpy back(navigation, &LQNavigationVC::goBack);
    click(navigation, u"后退"_s);
    // With no history yet the button does nothing, though the click is made.
    EXPECT_EQ(back.size(), 0);
    navigation->updateNavigationStatus(true, false);
    click(navigation, u"后退"_s);
    EXPECT_EQ(back.size(), 1);
}
