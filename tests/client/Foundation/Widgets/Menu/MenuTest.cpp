/*
 * Drives menus, pop-up buttons, segmented controls and popovers with synthetic mouse and key
 * events and checks the state they end in. Where opening a menu blocks the caller, a zero timer is
 * queued beforehand: its callback runs in the menu's own event loop, finds the menu as the active
 * popup and operates it, and the checks follow once the opening call returns. The popover tests
 * share a fixture with a shown window and a button in it to point at.
 */
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQTextView.h"
#include "Widgets/Guide/LQGuidePopover.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "Widgets/Menu/LQSegmentedControl.h"
#include "Widgets/Menu/LQSystemMenuView.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Text/LQTextField.h"
#include "platform/UserDefaults.h"

#include <QAbstractScrollArea>
#include <QAccessible>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QWindow>
#include <gmock/gmock.h>

namespace {

TEST(SystemMenu, highlightsTheRowUnderThePointerAndRunsItOnRelease) {
    LQMenu menu;
    int chosen = 0;
    menu.addAction(LQSystemMenuView::itemWithTitle("下一首播放", {}, &menu, [&] { chosen = 1; }));
    menu.addAction(LQSystemMenuView::itemWithTitle("添加到歌单", {}, &menu, [&] { chosen = 2; }));
    menu.popup({100, 100});
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&menu));
    const QPoint second = menu.actionGeometry(menu.actions()[1]).center();
    // ++aside % 3 runs 1, 2, 0, so successive polls put the pointer on different pixels; setting
    // it where it already is need not produce a move event.
    EXPECT_TRUE(QTest::qWaitFor([&, aside = 0]() mutable { // menus let the first moves pass
        QTest::mouseMove(&menu, second - QPoint(++aside % 3, 0));
        return menu.activeAction() == menu.actions()[1];
    }));
    QTest::mouseClick(&menu, Qt::LeftButton, {}, second);
    EXPECT_EQ(chosen, 2);
    EXPECT_FALSE(menu.isVisible());
}

TEST(SystemMenu, showsWhereTheKeyboardIsInASubmenu) {
    LQMenu menu;
    LQMenu lists;
    lists.addAction(LQSystemMenuView::itemWithTitle("雨天", {}, &lists, {}));
    menu.addAction(LQSystemMenuView::itemWithTitle("添加到歌单", {}, &menu, {}, &lists));
    menu.popup({100, 100});
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&menu));
    // Both keys go to the outer menu: Down activates its row, Right opens the submenu and
    // activates the first row there.
    QTest::keyClick(&menu, Qt::Key_Down);
    QTest::keyClick(&menu, Qt::Key_Right);
    ASSERT_EQ(lists.activeAction(), lists.actions()[0]);
    EXPECT_TRUE(lists.findChild<LQLabel*>()->isHighlighted());
    menu.close();
}

// In a QAction's text a single ampersand marks a mnemonic and would vanish from the name; the
// accessible name has to come out with it.
TEST(SystemMenu, keepsAnAmpersandInItsTitle) {
    LQMenu menu;
    menu.addAction(LQSystemMenuView::itemWithTitle("R&B 精选", {}, &menu, {}));
    menu.popup({100, 100});
    EXPECT_EQ(QAccessible::queryAccessibleInterface(&menu)->child(0)->text(QAccessible::Name), "R&B 精选");
    menu.close();
}

TEST(TextFields, haveOneMenuInTheClientsLook) {
    LQInput input, password;
    LQTextView several;
    LQSearchField search;
    LQTextField plain;
    password.setType("password");
    // Paste needs text on the clipboard to be enabled, and it is the first choice below.
    QGuiApplication::clipboard()->setText("雨天");
    // A composite field gets its event in the inner editor behind its focus proxy, the text view
    // in the viewport of its scroll area. The flag says whether selected text may be copied.
    const std::tuple<QWidget*, QWidget*, bool> fields[] = {
        {&input, input.focusProxy(), true},
        {&password, password.focusProxy(), false},
        {&several, static_cast<QAbstractScrollArea*>(several.focusProxy())->viewport(), true},
        {&search, &search, true},
        {&plain, &plain, true}};
    for (const auto& [field, editor, copies] : fields) {
        field->resize(300, 60);
        field->show();
        // Opens the context menu, clicks the entry with this title and returns the entries that
        // were enabled before the click. The init-capture makes an ordinary copy of editor because
        // C++17 lambdas cannot capture a structured binding.
        const auto choose = [&, editor = editor](const QString& title) {
            QStringList titles, enabled;
            // Queued before the event is sent, since sendEvent returns only after the menu has
            // closed. That is also why the references to titles and enabled still hold when this
            // runs.
            QTimer::singleShot(0, [&] {
                auto* const menu = qobject_cast<LQMenu*>(QApplication::activePopupWidget());
                ASSERT_TRUE(menu);
                for (QAction* const action : menu->actions()) {
                    if (action->isSeparator())
                        continue;
                    titles << action->text();
                    if (action->isEnabled())
                        enabled << action->text();
                    // The click waits for another turn of the loop, so the walk over the actions
                    // ends before the menu closes. With the menu as context the timer is dropped
                    // if the menu is destroyed first.
                    if (action->text() == title && action->isEnabled())
                        QTimer::singleShot(0, menu, [menu, action] {
                            QTest::mouseClick(menu, Qt::LeftButton, {},
                                              menu->actionGeometry(action).center());
                        });
                }
                // Without a click to come the menu has to be closed here, or sendEvent would not
                // return.
                if (!enabled.contains(title))
                    menu->close();
            });
            QContextMenuEvent click(QContextMenuEvent::Mouse, {20, 10}, editor->mapToGlobal(QPoint(20, 10)));
            QApplication::sendEvent(editor, &click);
            EXPECT_EQ(titles, QStringList({"撤销", "重做", "剪切", "复制", "粘贴", "删除", "全选"}));
            return enabled;
        };
        // The calls build on each other: the empty field can only paste, the pasted text can then
        // be undone and selected, the selection can be copied unless it is a password, and Delete
        // leaves nothing to select. The empty title matches no entry, so the last call just looks.
        EXPECT_EQ(choose("粘贴"), QStringList({"粘贴"})) << field->metaObject()->className();
        EXPECT_EQ(choose("全选"), QStringList({"撤销", "粘贴", "全选"}));
        EXPECT_EQ(choose("删除").contains("复制"), copies);
        EXPECT_FALSE(choose("").contains("全选")) << "nothing is left";
    }
}

TEST(PopUpButton, showsTheShortTitleAndChoosesWithTheKeys) {
    LQPopUpButton button;
    button.addItems({"中国 +86", "Deutschland +49", "Norge +47"});
    // Two short titles for three items: the third falls back to its full item text, as the last
    // title check shows.
    button.setSelectedTitles({"+86", "+49"});
    button.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&button));
    EXPECT_EQ(button.titleOfSelectedItem(), "+86");
    QSignalSpy activated(&button, &QComboBox::activated);

    // The menu keeps the caller until it closes, so the keys come from the event loop.
    QTimer::singleShot(0, [] {
        QWidget* menu = QApplication::activePopupWidget();
        ASSERT_NE(menu, nullptr);
        // The menu opens with the current item 0 active, so two Downs lead to 1 and then 2; with
        // no row active they would end on 1.
        QTest::keyClick(menu, Qt::Key_Down);
        QTest::keyClick(menu, Qt::Key_Down);
        QTest::keyClick(menu, Qt::Key_Return);
    });
    QTest::keyClick(&button, Qt::Key_Space);
    EXPECT_EQ(button.currentIndex(), 2);
    EXPECT_EQ(button.titleOfSelectedItem(), "Norge +47");
    EXPECT_EQ(activated.count(), 1);
}

TEST(PopUpButton, scrollsAListLongerThanTheScreen) {
    LQPopUpButton button;
    for (int i = 0; i < 200; ++i)
        button.addItem(QString("+%1").arg(i));
    button.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&button));
    QTimer::singleShot(0, [&] {
        QWidget* menu = QApplication::activePopupWidget();
        ASSERT_NE(menu, nullptr);
        // QMenu by default breaks a list that is too tall into columns, which would make it far
        // wider.
        EXPECT_LT(menu->width(), 400) << "one column";
        QTest::keyClick(menu, Qt::Key_End);
        EXPECT_TRUE(menu->rect().contains(static_cast<QMenu*>(menu)->actionGeometry(menu->actions().last())));
        QTest::keyClick(menu, Qt::Key_Return);
    });
    button.showPopup();
    EXPECT_EQ(button.currentIndex(), 199);
}

TEST(SegmentedControl, choosesByClickAndKey) {
    LQSegmentedControl control;
    for (const char* title : {"音效", "均衡器", "环境"})
        control.addTab(title);
    control.adjustSize();
    control.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&control));
    QTest::mouseClick(&control, Qt::LeftButton, {}, control.tabRect(2).center());
    EXPECT_EQ(control.currentIndex(), 2);
    QTest::keyClick(&control, Qt::Key_Left);
    EXPECT_EQ(control.currentIndex(), 1);

    // One notch away from the user, 120 eighths of a degree. Index 1 has a neighbour on either
    // side, so a step in either direction would show.
    QWheelEvent wheel({5, 5}, control.mapToGlobal(QPoint(5, 5)), {}, {0, 120}, {}, {}, Qt::NoScrollPhase,
                      false);
    QApplication::sendEvent(&control, &wheel);
    EXPECT_EQ(control.currentIndex(), 1) << "the wheel belongs to the page";
}

class PopoverTest : public testing::Test {
protected:
    void SetUp() override {
        window_.setGeometry(300, 300, 400, 300);
        button_.setGeometry(150, 100, 60, 20);
        window_.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window_));
    }
    QWidget window_;
    // Declared after its parent, so it is destroyed first and takes itself out of the window's
    // children; the window would otherwise delete a member.
    QWidget button_{&window_};
};

TEST_F(PopoverTest, liesBesideItsViewAndFollowsTheWindow) {
    LQPopover popover;
    auto* content = new QWidget;
    content->setFixedSize(200, 120);
    popover.setContentView(content);
    popover.showRelativeToRect(button_.rect(), &button_, Qt::BottomEdge);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&popover));
    // QRect::bottom() is the last row of pixels inside, so bottom() + 1 is the first one under the
    // button and the popover touches it.
    const QRect target(button_.mapToGlobal(QPoint(0, 0)), button_.size());
    EXPECT_EQ(popover.y(), target.bottom() + 1);
    EXPECT_EQ(popover.geometry().center().x(), target.center().x());
    EXPECT_EQ(content->size(), QSize(200, 120));
    EXPECT_EQ(LQPopover::of(content), &popover);
    EXPECT_EQ(LQPopover::of(&button_), nullptr);

    const QPoint before = popover.pos();
    window_.move(window_.pos() + QPoint(40, 30));
    EXPECT_TRUE(QTest::qWaitFor([&] { return popover.pos() == before + QPoint(40, 30); }));
    QSignalSpy closed(&popover, &LQPopover::didClose);
    popover.close();
    EXPECT_EQ(closed.count(), 1);
}

// Covers two ways to lose the anchor: an ancestor that is hidden and the view's own destruction.
// The checks come right after, with no turn of the event loop, so the popover has to close within
// hide() and delete.
TEST_F(PopoverTest, closesWithTheViewThatItPointsAt) {
    LQPopover popover;
    popover.setContentView(new LQLabel("x"));
    QWidget page(&window_);
    page.setGeometry(window_.rect());
    page.show();
    auto* const row = new QWidget(&page);
    row->show();
    popover.showRelativeToRect(row->rect(), row, Qt::BottomEdge);
    page.hide(); // another page takes its place
    EXPECT_FALSE(popover.isVisible());
    page.show();
    popover.showRelativeToRect(row->rect(), row, Qt::BottomEdge);
    EXPECT_TRUE(popover.isVisible());
    delete row;
    EXPECT_FALSE(popover.isVisible());
}

TEST_F(PopoverTest, takesTheKeysIntoItsList) {
    LQPopover popover(LQPopover::Transient);
    auto* list = new LQTableView;
    list->registerCell<LQTableViewCell>("row");
    std::vector<LQIndexPath> chosen;
    list->setDataSource(
        list, {
                  .numberOfRowsInSection = [](int) { return 3; },
                  .cellForRowAtIndexPath =
                      [list](const LQIndexPath&) { return list->dequeueReusableCellWithIdentifier("row"); },
              });
    list->setDelegate(list, {.didSelectRowAtIndexPath = [&](const LQIndexPath& path) {
                          chosen.push_back(path);
                          popover.close();
                      }});
    popover.setContentView(list);
    popover.setContentSize({160, 132});
    popover.showRelativeToRect(button_.rect(), &button_, Qt::BottomEdge);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&popover));
    // Sent to the window, not the list, so they arrive only if the popover gave the list the
    // focus. The first Down highlights row 0, the second row 1.
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Return})
        QTest::keyClick(popover.windowHandle(), key);
    EXPECT_THAT(chosen, testing::ElementsAre(LQIndexPath{0, 1}));
    EXPECT_FALSE(popover.isShown());
}

TEST_F(PopoverTest, guidesOnceAndOnlyInItsVersion) {
    auto& defaults = platform::UserDefaults::standard();
    QCoreApplication::setApplicationVersion("7.0.6");
    // Entries read key@version. Setting them here makes the result independent of what earlier
    // runs left.
    defaults.setValue("guided-keys", QStringList{"old@6.0.0", "other@7.0.6"});

    LQGuidePopover guide("7.0.6", "settings");
    guide.setTips("设置在这里哦~");
    guide.showRelativeToRect(button_.rect(), &button_, Qt::BottomEdge);
    EXPECT_TRUE(guide.isShown());
    // Showing alone does not count as seen; the guide is no longer needed once it has closed.
    EXPECT_TRUE(guide.needsShow());

    // One press closes the guide and reaches what it points at.
    QPushButton target(&window_);
    target.setGeometry(button_.geometry());
    target.show();
    // The point lies outside the guide but is given in its coordinates, as an open popup also
    // receives the presses beside it.
    QTest::mousePress(&guide, Qt::LeftButton, {},
                      guide.mapFromGlobal(target.mapToGlobal(target.rect().center())));
    EXPECT_FALSE(guide.isShown());
    EXPECT_TRUE(QTest::qWaitFor([&] { return target.isDown(); }));
    EXPECT_FALSE(guide.needsShow());
    guide.showRelativeToRect(button_.rect(), &button_, Qt::BottomEdge);
    EXPECT_FALSE(guide.isShown());

    LQGuidePopover next("7.1.0", "settings");
    EXPECT_FALSE(next.needsShow());
    EXPECT_EQ(defaults.value("guided-keys").toStringList(), QStringList({"other@7.0.6", "settings@7.0.6"}));
}

} // namespace
