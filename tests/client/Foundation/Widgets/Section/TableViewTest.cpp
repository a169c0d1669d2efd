/*
 * Shows a table with rows labelled "section.row", works it by mouse, keys, wheel and drops, and
 * compares what it displays and what it tells its owner. show() wires the data source and delegate
 * to the fixture's members; the callbacks read them when called, so a test sets hasHeader_ and
 * refused_ before show() and changes items_ before it calls reloadData(). Rows are 44 pixels high
 * here, on which coordinates in the tests rest. Cells are made for the rows in sight and reused,
 * so cellForIndexPath() returns null for a row far from them.
 */
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableView.h"

#include <QAccessible>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// A table of one or more sections on the screen, and what it told its owner.
class TableViewTest : public testing::Test {
protected:
    void show(std::vector<int> itemCounts, int height = 300) {
        items_ = std::move(itemCounts);
        table_.registerCell<LQTableViewCell>("song");
        table_.setDataSource(
            &owner_, {
                         .numberOfRowsInSection = [this](int section) { return items_[size_t(section)]; },
                         .cellForRowAtIndexPath =
                             [this](const LQIndexPath& path) {
                                 // The cell may have served another row before, so its text has to
                                 // be set every time.
                                 LQTableViewCell* cell = table_.dequeueReusableCellWithIdentifier("song");
                                 cell->textLabel()->setText(QString("%1.%2").arg(path.section).arg(path.row));
                                 return cell;
                             },
                         .numberOfSections = [this] { return int(items_.size()); },
                     });
        table_.setDelegate(
            &owner_,
            {
                .heightForHeaderInSection =
                    [this](int section) { return section == 0 && hasHeader_ ? 36 : 0; },
                .viewForHeaderInSection = [](int) { return new LQSectionHeaderView; },
                .shouldSelectRowAtIndexPath = [this](const LQIndexPath& path) { return path != refused_; },
                .didSelectRowAtIndexPath = [this](const LQIndexPath& path) { selected_.push_back(path); },
                .didDoubleClickAtIndexPath = [this](const auto& path) { doubleClicked_.push_back(path); },
            });
        table_.resize(240, height);
        table_.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&table_));
    }

    // The row has to be in sight, as there is no cell to ask for the others. The result is in the
    // viewport's coordinates, which click() expects.
    QPoint middleOf(const LQIndexPath& path) { return table_.cellForIndexPath(path)->geometry().center(); }
    void click(const QPoint& at) { QTest::mouseClick(table_.viewport(), Qt::LeftButton, {}, at); }
    int rowWidgets() { return int(table_.findChildren<LQTableViewCell*>().size()); }

    QObject owner_;
    std::vector<int> items_;
    bool hasHeader_ = false;
    LQIndexPath refused_{-9, -9};
    std::vector<LQIndexPath> selected_;
    std::vector<std::optional<LQIndexPath>> doubleClicked_;
    // Declared last and so destroyed first, while the owner and the members that its callbacks use
    // still exist.
    LQTableView table_;
};

TEST_F(TableViewTest, hasWidgetsOnlyForTheRowsInSight) {
    show({100000});
    table_.scrollToRowAtIndexPath({0, 50000}, LQTableViewScrollPosition::Top, false);
    ASSERT_NE(table_.cellForIndexPath({0, 50000}), nullptr);
    EXPECT_EQ(table_.cellForIndexPath({0, 50000})->textLabel()->text(), "0.50000");
    EXPECT_EQ(table_.cellForIndexPath({0, 50000})->y(), 0);
    EXPECT_EQ(table_.cellForIndexPath({0, 0}), nullptr);
    // 97 pixels are more than two rows, so cells keep leaving and entering. About seven fit into
    // 300 pixels; the bound of 20 would break if they were created anew and kept instead of being
    // reused.
    for (int i = 0; i < 300; ++i)
        table_.verticalScrollBar()->setValue(i * 97);
    EXPECT_LT(rowWidgets(), 20);
}

TEST_F(TableViewTest, tellsOfEachClickAlsoOnTheSelectedRow) {
    hasHeader_ = true;
    refused_ = {0, 2};
    show({3, 1});
    // The header is 36 pixels high, so y = 10 hits it; it must not count as a row.
    click({20, 10}); // the header
    click(middleOf({0, 1}));
    click(middleOf({0, 1}));
    click(middleOf({0, 2}));
    click(middleOf({1, 0}));
    EXPECT_THAT(selected_, ElementsAre(LQIndexPath{0, 1}, LQIndexPath{0, 1}, LQIndexPath{1, 0}));
    EXPECT_FALSE(table_.cellForIndexPath({0, 1})->isSelected());
    EXPECT_TRUE(table_.cellForIndexPath({1, 0})->isSelected());
}

TEST_F(TableViewTest, movesTheSelectionWithoutAWord) {
    show({3});
    // With nothing selected the first call takes row 0, the second row 1.
    table_.selectLowerRow();
    table_.selectLowerRow();
    EXPECT_TRUE(table_.cellForIndexPath({0, 1})->isSelected());
    EXPECT_FALSE(table_.cellForIndexPath({0, 0})->isSelected());
    EXPECT_TRUE(selected_.empty());
    click(middleOf({0, 1}));
    EXPECT_EQ(selected_.size(), 1u);
}

TEST_F(TableViewTest, tellsOfDoubleClicksAlsoBelowTheLastRow) {
    show({2});
    QTest::mouseDClick(table_.viewport(), Qt::LeftButton, {}, middleOf({0, 1}));
    // Two rows end at 88, so y = 250 is in the empty part, which is reported without an index
    // path.
    QTest::mouseDClick(table_.viewport(), Qt::LeftButton, {}, {20, 250});
    EXPECT_THAT(doubleClicked_, ElementsAre(LQIndexPath{0, 1}, std::nullopt));
}

TEST_F(TableViewTest, showsTheSelectionOnTheRightRowAfterScrolling) {
    show({1000});
    click(middleOf({0, 1}));
    table_.scrollToRowAtIndexPath({0, 500}, LQTableViewScrollPosition::Middle, false);
    // The cell that showed row 1 may now show another, and must not bring its selection along.
    // Cells kept for reuse may be hidden, hence the test for visibility.
    for (const LQTableViewCell* cell : table_.findChildren<LQTableViewCell*>())
        EXPECT_FALSE(cell->isVisible() && cell->isSelected());
    table_.scrollToRowAtIndexPath({0, 0}, LQTableViewScrollPosition::Top, false);
    EXPECT_TRUE(table_.cellForIndexPath({0, 1})->isSelected());
}

TEST_F(TableViewTest, movesOneHighlightWithTheKeysAndChoosesWithReturn) {
    hasHeader_ = true;
    show({100});
    table_.highlightUpperRow();
    EXPECT_EQ(table_.indexPathForHighlightedRow(), std::nullopt);
    // The first Down goes to row 0, so 30 of them end on row 29; the header is passed over.
    for (int i = 0; i < 30; ++i)
        QTest::keyClick(&table_, Qt::Key_Down);
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 29})); // scrolled into sight
    QTest::keyClick(&table_, Qt::Key_End);
    QTest::keyClick(&table_, Qt::Key_Down);
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 99}));
    EXPECT_TRUE(selected_.empty());
    QTest::keyClick(&table_, Qt::Key_Return);
    EXPECT_THAT(selected_, ElementsAre(LQIndexPath{0, 99}));
    table_.reloadData();
    EXPECT_EQ(table_.indexPathForHighlightedRow(), std::nullopt);
    QTest::keyClick(&table_, Qt::Key_Up); // from the row that was chosen
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 98}));
}

TEST_F(TableViewTest, keepsTheKeyboardsPlaceWhenRowsChange) {
    show({5});
    table_.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&table_));
    table_.setFocus();
    // Takes whatever has the focus at that moment, so keys also go to the widgets inside a cell.
    const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    for (int i = 0; i < 5; ++i)
        press(Qt::Key_Down);
    press(Qt::Key_Return);
    table_.reloadIndexPath({0, 4});
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 4}));
    // A button in the last row deletes it.
    auto* const button = new QPushButton(table_.cellForIndexPath({0, 4}));
    button->show();
    button->setFocus();
    // The data shrinks before the reload, and row 4 goes with the button that had the focus. The
    // highlight falls back to the new last row, 3, and the table takes the focus itself.
    items_ = {4};
    table_.reloadData();
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 3}));
    EXPECT_TRUE(table_.hasFocus());

    // Return means the row that the arrows came to, no longer what had the keyboard in another.
    auto* const link = new QLineEdit(table_.cellForIndexPath({0, 0}));
    link->show();
    link->setFocus();
    // From row 3 to row 2, although the focus was in row 0.
    press(Qt::Key_Up);
    press(Qt::Key_Return);
    EXPECT_THAT(selected_, ElementsAre(LQIndexPath{0, 4}, LQIndexPath{0, 2}));
}

TEST_F(TableViewTest, isAListOfNamedItemsToAssistiveTools) {
    show({3});
    QAccessibleInterface* row = QAccessible::queryAccessibleInterface(table_.cellForIndexPath({0, 1}));
    EXPECT_EQ(row->role(), QAccessible::ListItem);
    EXPECT_EQ(row->text(QAccessible::Name), "0.1");
    click(middleOf({0, 1}));
    EXPECT_TRUE(row->state().selected);
    EXPECT_EQ(QAccessible::queryAccessibleInterface(&table_)->role(), QAccessible::List);
}

TEST_F(TableViewTest, highlightsTheRowUnderThePointer) {
    show({100});
    QTest::mouseMove(&table_, middleOf({0, 2}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return table_.indexPathForHighlightedRow() == LQIndexPath{0, 2}; }));
    // The pointer rests while 10 rows pass beneath it, so the highlight goes from row 2 to row 12
    // without another move.
    table_.verticalScrollBar()->setValue(44 * 10); // other rows come under it
    EXPECT_EQ(table_.indexPathForHighlightedRow(), (LQIndexPath{0, 12}));
    EXPECT_TRUE(table_.cellForIndexPath({0, 12})->textLabel()->isHighlighted());
}

TEST_F(TableViewTest, glidesWithAWheelAndMovesAtOnceWithATouchpad) {
    show({100});
    QScrollBar* bar = table_.verticalScrollBar();
    // The event has to find its way up from what lies under the pointer.
    const auto turn = [&](int angle, QWidget* under) {
        QWheelEvent wheel({20, 10}, table_.mapToGlobal(QPoint(20, 10)), {}, {0, angle}, {}, {},
                          Qt::NoScrollPhase, false);
        // sendEvent would clear this mark of an event from the window system; notify leaves it.
        QSpontaneKeyEvent::setSpontaneous(&wheel);
        qApp->notify(under, &wheel);
    };
    QWidget* cell = table_.cellForIndexPath({0, 0});
    turn(-20, cell);
    EXPECT_GT(bar->value(), 0);
    const int once = bar->value();
    turn(-20, table_.childAt(table_.width() - 2, 20));
    EXPECT_EQ(bar->value(), 2 * once) << "over the scroll bar";
    turn(-120, cell);
    turn(-120, cell);
    // A turn of 20 moves by once, so one of 120 moves by 6 * once. After two of 20 and two of 120
    // the bar ends at 2 + 12 = 14 times once, but it glides there, so right after the turns it is
    // still below 4.
    EXPECT_LT(bar->value(), 4 * once);
    EXPECT_TRUE(QTest::qWaitFor([&] { return bar->value() == 14 * once; }));
}

TEST_F(TableViewTest, reloadsSingleRowsAndSurvivesAnOwnerThatIsGone) {
    show({5, 5});
    // A wrong text that disappears only if the data source is asked again.
    table_.cellForIndexPath({1, 0})->textLabel()->setText("stale");
    // There is no section 7, so this must do nothing.
    table_.reloadIndexPath({7, 0});
    table_.reloadIndexPath({1, 0});
    EXPECT_EQ(table_.cellForIndexPath({1, 0})->textLabel()->text(), "1.0");
    table_.cellForIndexPath({0, 3})->textLabel()->setText("stale");
    table_.reloadSections({0});
    EXPECT_EQ(table_.cellForIndexPath({0, 3})->textLabel()->text(), "0.3");
    EXPECT_GT(table_.cellForIndexPath({0, 3})->x(), 0); // on its way in
    EXPECT_EQ(table_.cellForIndexPath({1, 0})->x(), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return table_.cellForIndexPath({0, 3})->x() == 0; }));

    LQTableView orphan;
    auto gone = std::make_unique<QObject>();
    orphan.setDataSource(gone.get(), {.numberOfRowsInSection = [](int) { return 3; }});
    EXPECT_EQ(orphan.rowCount(), 3);
    gone.reset();
    // The owner's end takes the data source with it, so after a reload the table is empty instead
    // of having three rows.
    orphan.reloadData();
    EXPECT_EQ(orphan.rowCount(), 0);
}

TEST_F(TableViewTest, offersDropsOntoRowsAndIntoTheNearerGap) {
    std::vector<std::pair<int, bool>> dropped;
    show({5});
    LQTableViewDataSource source;
    source.numberOfRowsInSection = [](int) { return 5; };
    source.cellForRowAtIndexPath = [this](const LQIndexPath&) {
        return table_.dequeueReusableCellWithIdentifier("song");
    };
    source.validateDrop = [](const QDropEvent&, const LQTableDrop& drop) {
        // Takes drops into gaps, and onto row 3 alone. Where a row is refused, the nearer gap is
        // offered.
        return drop.above || drop.row == 3 ? Qt::MoveAction : Qt::IgnoreAction;
    };
    source.acceptDrop = [&](const QDropEvent&, const LQTableDrop& drop) {
        dropped.emplace_back(drop.row, drop.above);
        return true;
    };
    table_.setDataSource(&owner_, source);

    QMimeData song;
    song.setText("song");
    // With rows of 44: y = 2 is nearer to gap 0; 69 is 25 into row 1, past its middle at 22, so
    // gap 2; 154 is the middle of row 3, which takes it; 280 is below the end at 220, so gap 5.
    for (const int y : {2, 44 + 25, 3 * 44 + 22, 280}) { // the top, row 1 below its middle, row 3, the end
        QDragEnterEvent enter({20, y}, Qt::MoveAction, &song, Qt::LeftButton, {});
        QApplication::sendEvent(table_.viewport(), &enter);
        QDropEvent drop(QPointF(20, y), Qt::MoveAction, &song, Qt::LeftButton, {});
        QApplication::sendEvent(table_.viewport(), &drop);
        EXPECT_TRUE(drop.isAccepted());
    }
    EXPECT_THAT(dropped,
                ElementsAre(std::pair(0, true), std::pair(2, true), std::pair(3, false), std::pair(5, true)));
}

TEST(TableViewCell, laysOutItsPartsAndHandsItsStateDown) {
    LQTableViewCell cell;
    cell.resize(300, 44);
    auto* button = new QPushButton(&cell);
    auto* inButton = new LQLabel("x", button);
    auto* accessory = new QWidget;
    accessory->resize(20, 20);
    cell.imageView();
    cell.setAccessoryView(accessory);
    // 16, a square picture of 44 - 14, 8; at the right 16, the accessory, 8.
    EXPECT_EQ(cell.textLabel()->x(), 54);
    // 16 + 20 + 8 = 44 are taken at the right; QRect::right() is the last pixel inside, hence the
    // + 1.
    EXPECT_EQ(cell.textLabel()->geometry().right() + 1, 300 - 44);

    auto* background = new QWidget;
    cell.setHighlightedBackgroundView(background);
    cell.setHighlighted(true);
    EXPECT_TRUE(cell.textLabel()->isHighlighted());
    // The state goes to the cell's own label, not to one inside a button.
    EXPECT_FALSE(inButton->isHighlighted());
    EXPECT_FALSE(background->isHidden());
    cell.setSelected(true);
    EXPECT_FALSE(cell.isHighlighted());
    EXPECT_TRUE(background->isHidden());
}

} // namespace
