#pragma once

#include "Base/Core/LQIndexPath.h"
#include "Base/Utils/LQDelegateSlot.h"
#include "LQTableViewCell.h"
#include "SectionLayout.h"

#include <QAbstractScrollArea>
#include <QBasicTimer>
#include <QHash>
#include <QSet>
#include <QVariantAnimation>
#include <memory>

class LQScroller;
class QDropEvent;
class QMimeData;

// Where a drag would drop: onto a row, or above it (above the row count is
// the end of the list). Rows are counted flat, headers and footers included.
struct LQTableDrop {
    int row = 0;
    bool above = true;
};

// What a list's owner answers about its rows. Only the first two are needed.
struct LQTableViewDataSource {
    std::function<int(int section)> numberOfRowsInSection = {};
    // A cell from dequeueReusableCellWithIdentifier(), filled for this row.
    std::function<LQTableViewCell*(const LQIndexPath& path)> cellForRowAtIndexPath = {};
    std::function<int()> numberOfSections = {}; // else 1
    // What a drag of the row carries; without it, or with null, rows stay put.
    std::function<std::unique_ptr<QMimeData>(int row)> pasteboardWriterForRow = {};
    std::function<Qt::DropAction(const QDropEvent& event, const LQTableDrop& drop)> validateDrop = {};
    std::function<bool(const QDropEvent& event, const LQTableDrop& drop)> acceptDrop = {};
};

// How rows look and what happens when they are used. Everything is optional.
struct LQTableViewDelegate {
    std::function<double(const LQIndexPath& path)> heightForRowAtIndexPath = {}; // else 44
    // A section has a header when there is a view for it and its height is above 0.
    std::function<double(int section)> heightForHeaderInSection = {};
    std::function<double(int section)> heightForFooterInSection = {};
    // A new view, which the table owns.
    std::function<QWidget*(int section)> viewForHeaderInSection = {};
    std::function<QWidget*(int section)> viewForFooterInSection = {};
    std::function<bool(const LQIndexPath& path)> shouldSelectRowAtIndexPath = {}; // else yes
    // A row was chosen with a click, also when it was selected before, or with Return.
    std::function<void(const LQIndexPath& path)> didSelectRowAtIndexPath = {};
    // The row may be a header or footer; none below the last row. The two
    // clicks have selected the row before.
    std::function<void(const std::optional<LQIndexPath>& path)> didDoubleClickAtIndexPath = {};
};

enum class LQTableViewScrollPosition { Top = 1, Middle = 2, Bottom = 3 };

// The client's list: rows in sections, each with an optional header and
// footer. Only the rows in sight have widgets, so that a hundred thousand rows
// cost no more than twenty.
//
//     table->registerCell<SongCell>("song");
//     table->setDataSource(this, {.numberOfRowsInSection = ..., .cellForRowAtIndexPath = ...});
//     table->setDelegate(this, {.didSelectRowAtIndexPath = ...});
//
// The answers are asked for at each reloadData(), and once by itself when the
// table first shows. Whoever changes the data calls reloadData() before
// control returns to the event loop.
//
// Clicks leave the keyboard focus where it is. With the focus (Tab), the arrow
// keys move the highlight and Return chooses; a search field that keeps the
// focus forwards its keys to highlightUpperRow() and highlightLowerRow().
class LQTableView : public QAbstractScrollArea {
    Q_OBJECT
public:
    explicit LQTableView(QWidget* parent = nullptr);
    ~LQTableView() override;

    // Functions speak for the owner and are dropped with it.
    void setDataSource(const QObject* owner, LQTableViewDataSource functions);
    void setDelegate(const QObject* owner, LQTableViewDelegate functions);

    void setBackgroundColor(const QColor& color);
    void setShowsVerticalScrollIndicator(bool shows);
    bool showsVerticalScrollIndicator() const;

    template <class Cell>
    void registerCell(const QString& identifier) {
        cellMakers_[identifier] = [](QWidget* parent) -> LQTableViewCell* { return new Cell(parent); };
    }
    // A free cell, neither highlighted nor selected unless its row is, or a
    // new one; null for an unknown identifier. The table owns it.
    LQTableViewCell* dequeueReusableCellWithIdentifier(const QString& identifier);

    void reloadData();
    // Fills the item rows of the sections anew; the new ones slide in. Their
    // number must be the same as before.
    void reloadSections(const QSet<int>& sections);
    void reloadIndexPath(const LQIndexPath& path);

    int numberOfSections() const;
    int numberOfRowsInSection(int section) const;
    // All rows of the list, headers and footers included.
    int rowCount() const { return layout().rowCount(); }
    std::optional<LQIndexPath> indexPathForRow(int row) const { return layout().indexPathForRow(row); }
    std::optional<int> rowForIndexPath(const LQIndexPath& path) const {
        return layout().rowForIndexPath(path);
    }

    // Only rows in sight have cells.
    LQTableViewCell* cellForIndexPath(const LQIndexPath& path) const;
    std::optional<LQIndexPath> indexPathForCell(const LQTableViewCell* cell) const;

    // These only mark rows; nobody is told. Rows that do not exist are passed over.
    void selectRowAtIndexPath(const LQIndexPath& path);
    void deselectRowAtIndexPath(const LQIndexPath& path);
    // Moves the selection to the next item, telling nobody.
    void selectUpperRow();
    void selectLowerRow();

    // At most one row is highlighted, by the pointer or by these.
    void highlightUpperRow();
    void highlightLowerRow();
    void unhighlightRows();
    void unhighlightRowAtIndexPath(const LQIndexPath& path);
    std::optional<LQIndexPath> indexPathForHighlightedRow() const;

    void scrollToRowAtIndexPath(const LQIndexPath& path, LQTableViewScrollPosition position, bool animated);
    // Scrolls no further than needed.
    void scrollRowToVisible(int row);

    QSize sizeHint() const override;

protected:
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    struct LoadedRow {
        int row;
        QPointer<QWidget> view;
        LQTableViewCell* cell; // null for headers and footers
    };
    using CellMaker = LQTableViewCell* (*)(QWidget* parent);

    const SectionLayout& layout() const;
    void measure();
    void updateScrollRange();
    void loadVisibleRows();
    LoadedRow load(int row);
    void release(LoadedRow& row);
    void hideFreeCells();
    void place(const LoadedRow& row) const;
    void releaseAll();

    LQTableViewCell* cellForRow(int row) const;
    std::optional<int> rowAt(const QPoint& point) const;
    std::optional<int> nextItem(int from, int step) const;
    int highlightedRow() const;
    int rowOfKeyboard() const;
    int rowInUse() const;
    void useAgain(int row);
    void highlight(int row);
    void highlightUnder(const QPoint& point);
    void moveHighlight(int from, int step);
    void markSelected(int row, bool selected);
    void moveSelection(int row);
    void choose(int row);
    void openRow(const std::optional<int>& row);

    void startDrag(int row);
    std::pair<Qt::DropAction, LQTableDrop> dropAt(const QDropEvent& event) const;
    void showDrop(const std::optional<LQTableDrop>& drop);

    LQDelegateSlot<LQTableViewDataSource> dataSource_;
    LQDelegateSlot<LQTableViewDelegate> delegate_;
    LQScroller* scroller_;
    QWidget* dropMark_ = nullptr;

    mutable SectionLayout flatLayout_;
    mutable bool layoutKnown_ = false;
    RowPositions positions_;
    bool loaded_ = false; // the data was asked for since the table has its data source

    std::vector<LoadedRow> rows_; // those in sight, in their order
    std::vector<LoadedRow> kept_; // only used within loadVisibleRows(), which so need not allocate
    QHash<QString, CellMaker> cellMakers_;
    QHash<QString, std::vector<LQTableViewCell*>> freeCells_; // by identifier
    int loadingRow_ = -1;
    QSet<int> slidingSections_;
    QVariantAnimation slide_; // the sections' distance from their place

    QSet<int> selectedRows_;
    int lastSelectedRow_ = -1; // by the user; where keyboard moves start
    int pressedRow_ = -1;
    QPoint pressedAt_;
    std::optional<QPoint> pointer_; // where it rests, while it and not the keyboard highlights
    QBasicTimer edgeScroll_;
    int edgeStep_ = 0;
};
