// How a table is used: pointer, keyboard, selection and highlight.
#include "LQTableView.h"

#include "TableAccessible.h"

#include <QApplication>
#include <QHoverEvent>
#include <QKeyEvent>

// Highlight

int LQTableView::highlightedRow() const {
    // The cells themselves hold the highlight and no row number is stored. A row without a loaded
    // cell therefore cannot be the highlighted one.
    for (const LoadedRow& row : rows_)
        if (row.cell && row.cell->isHighlighted())
            return row.row;
    return -1;
}

std::optional<LQIndexPath> LQTableView::indexPathForHighlightedRow() const {
    return indexPathForRow(highlightedRow());
}

void LQTableView::unhighlightRows() {
    for (const LoadedRow& row : rows_)
        if (row.cell)
            row.cell->setHighlighted(false);
}

void LQTableView::unhighlightRowAtIndexPath(const LQIndexPath& path) {
    if (LQTableViewCell* cell = cellForIndexPath(path))
        cell->setHighlighted(false);
}

void LQTableView::highlight(int row) {
    // An empty pointer_ says that the keyboard now leads, so a later HoverLeave does not clear
    // this highlight. Scrolling comes before cellForRow() so that a row from out of sight can have
    // a cell by then.
    pointer_.reset();
    scrollRowToVisible(row);
    unhighlightRows();
    if (LQTableViewCell* cell = cellForRow(row)) {
        cell->setHighlighted(true);
        // Follows setHighlighted(), since the accessible state reports focus from the highlight.
        announceRow(cell);
    }
}

void LQTableView::highlightUnder(const QPoint& point) {
    LQTableViewCell* cell = cellForRow(rowAt(point).value_or(-1));
    // Hover moves arrive in quick succession. Within one row nothing changes, so the highlight is
    // not taken off and put on again.
    if (cell && cell->isHighlighted())
        return;
    unhighlightRows();
    if (cell)
        cell->setHighlighted(true);
}

// The search starts beside the row given in from, so callers pass the place before the first
// candidate: -1 with step 1 for the first item, rowCount() with step -1 for the last.
void LQTableView::moveHighlight(int from, int step) {
    if (const auto row = nextItem(from, step))
        highlight(*row);
}

// The row that was just chosen has lost its highlight; the keys go on from there.
int LQTableView::rowOfKeyboard() const {
    const int row = highlightedRow();
    return row < 0 && cellForRow(lastSelectedRow_) ? lastSelectedRow_ : row;
}

// Where the keyboard is, on a row or one of its buttons, or -1: new data may take both away.
int LQTableView::rowInUse() const {
    const QWidget* const focus = QApplication::focusWidget();
    // While pointer_ is set the highlight belongs to the mouse, and the answer is -1 even if the
    // table has the focus.
    return focus && !pointer_ && (focus == this || isAncestorOf(focus)) ? highlightedRow() : -1;
}

void LQTableView::useAgain(int row) {
    if (row < 0)
        return;
    setFocus();
    // For row 5 the search starts from 4, so that row 5 itself comes first. If no item is found
    // from there on, the last one of the list is taken.
    if (const auto next = nextItem(row - 1, 1))
        highlight(*next);
    else
        moveHighlight(rowCount(), -1);
}

void LQTableView::highlightUpperRow() {
    moveHighlight(highlightedRow(), -1);
}

void LQTableView::highlightLowerRow() {
    // Without a highlight from the top of what is in sight, wherever the wheel has gone.
    const int row = highlightedRow();
    // If the first loaded row is 12, the search starts from 11 and can land on 12 itself. With no
    // rows loaded it starts from -1.
    moveHighlight(row < 0 && !rows_.empty() ? rows_.front().row - 1 : row, 1);
}

bool LQTableView::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverMove) {
        // The stored position also marks the pointer as the source of the highlight; rowInUse()
        // and HoverLeave rely on that.
        pointer_ = static_cast<QHoverEvent*>(event)->position().toPoint();
        highlightUnder(*pointer_);
    } else if (event->type() == QEvent::HoverLeave) {
        // A highlight that the keyboard has moved on stays.
        if (pointer_)
            unhighlightRows();
        pointer_.reset();
    }
    return QAbstractScrollArea::viewportEvent(event);
}

// Selection

void LQTableView::markSelected(int row, bool selected) {
    // selectedRows_ is the record and the cell merely shows it, so a row can be selected while it
    // has no cell.
    if (selected)
        selectedRows_.insert(row);
    else
        selectedRows_.remove(row);
    if (LQTableViewCell* cell = cellForRow(row))
        cell->setSelected(selected);
}

void LQTableView::selectRowAtIndexPath(const LQIndexPath& path) {
    // Headers and footers have negative rows in a path. They do map to a flat row, so they have to
    // be turned away here.
    if (const auto row = rowForIndexPath(path); row && path.row >= 0)
        markSelected(*row, true);
}

void LQTableView::deselectRowAtIndexPath(const LQIndexPath& path) {
    if (const auto row = rowForIndexPath(path))
        markSelected(*row, false);
}

// Takes back the row recorded in lastSelectedRow_ alone. Rows marked through
// selectRowAtIndexPath() are not recorded there and keep their selection.
void LQTableView::moveSelection(int row) {
    if (lastSelectedRow_ >= 0)
        markSelected(lastSelectedRow_, false);
    markSelected(row, true);
    lastSelectedRow_ = row;
}

void LQTableView::selectUpperRow() {
    // The list may have become shorter since.
    if (const auto row = nextItem(std::min(lastSelectedRow_, rowCount()), -1))
        moveSelection(*row);
}

void LQTableView::selectLowerRow() {
    if (const auto row = nextItem(lastSelectedRow_, 1))
        moveSelection(*row);
}

// The delegate can veto before anything changes and hears of the choice after the selection has
// moved. Nothing may follow that last call, as the delegate may delete the table in it.
void LQTableView::choose(int row) {
    const auto path = indexPathForRow(row);
    if (!path || path->row < 0 ||
        !delegate_.ask(true, &LQTableViewDelegate::shouldSelectRowAtIndexPath, *path))
        return;
    moveSelection(row);
    delegate_.tell(&LQTableViewDelegate::didSelectRowAtIndexPath, *path);
}

void LQTableView::openRow(const std::optional<int>& row) {
    // choose() runs delegate code that may delete this table. Without the guard, the next step
    // would read delegate_ from a destroyed object.
    const QPointer<LQTableView> alive(this);
    if (row)
        choose(*row);
    // A double click outside the rows is reported too, with the path looked up for -1.
    if (alive)
        delegate_.tell(&LQTableViewDelegate::didDoubleClickAtIndexPath, indexPathForRow(row.value_or(-1)));
}

// Mouse

void LQTableView::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return QAbstractScrollArea::mousePressEvent(event);
    pressedAt_ = event->position().toPoint();
    pressedRow_ = rowAt(pressedAt_).value_or(-1);
}

void LQTableView::mouseMoveEvent(QMouseEvent* event) {
    const QPoint way = event->position().toPoint() - pressedAt_;
    // Small movements of a click stay below the drag distance. startDrag() clears pressedRow_, so
    // one press starts no more than one drag.
    if (pressedRow_ >= 0 && (event->buttons() & Qt::LeftButton) &&
        way.manhattanLength() >= QApplication::startDragDistance())
        startDrag(pressedRow_);
}

void LQTableView::mouseReleaseEvent(QMouseEvent* event) {
    // A press that left its row is no click.
    const int pressed = std::exchange(pressedRow_, -1);
    // rowAt() gives an empty optional off the rows, which never equals a number, so a release
    // there chooses nothing.
    if (event->button() == Qt::LeftButton && pressed >= 0 && rowAt(event->position().toPoint()) == pressed)
        choose(pressed);
}

void LQTableView::mouseDoubleClickEvent(QMouseEvent* event) {
    // Qt sends this in place of the second press. pressedRow_ is still -1 from the first release,
    // so the second release does not choose the row again.
    if (event->button() == Qt::LeftButton)
        openRow(rowAt(event->position().toPoint()));
}

// Keyboard

void LQTableView::focusInEvent(QFocusEvent* event) {
    QAbstractScrollArea::focusInEvent(event);
    // The highlight shows where the keyboard is.
    const bool byKeyboard =
        event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
    // With row 4 selected last, the search starts from 3 so that row 4 comes first. Focus gained
    // by a click moves no highlight.
    if (byKeyboard && highlightedRow() < 0)
        moveHighlight(lastSelectedRow_ < 0 ? -1 : lastSelectedRow_ - 1, 1);
}

void LQTableView::keyPressEvent(QKeyEvent* event) {
    const bool moves = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down ||
                       event->key() == Qt::Key_Home || event->key() == Qt::Key_End;
    if (moves) // perhaps out of a link in another row, which Return would still follow
        setFocus();
    switch (event->key()) {
    case Qt::Key_Up:
        return moveHighlight(rowOfKeyboard(), -1);
    case Qt::Key_Down:
        // Without a highlight or a loaded last choice to go on from, Down starts at the first
        // loaded row.
        if (const int row = rowOfKeyboard(); row >= 0)
            return moveHighlight(row, 1);
        return highlightLowerRow();
    case Qt::Key_Home:
        return moveHighlight(-1, 1);
    case Qt::Key_End:
        return moveHighlight(rowCount(), -1);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (const int row = highlightedRow(); row >= 0) {
            // The row number is taken before openRow(), because selecting clears the highlight
            // that it is read from. The delegate may also delete the table, so the guard is
            // checked before any member is used.
            const QPointer<LQTableView> alive(this);
            openRow(row);
            // A row that is chosen loses the highlight; the keyboard is still there.
            if (LQTableViewCell* const cell = alive && hasFocus() ? cellForRow(row) : nullptr)
                cell->setHighlighted(true);
            return;
        }
        break;
    default:
        break;
    }
    QAbstractScrollArea::keyPressEvent(event);
}

// The menu key means the row that it is on.
void LQTableView::contextMenuEvent(QContextMenuEvent* event) {
    LQTableViewCell* const cell = cellForRow(highlightedRow());
    if (event->reason() != QContextMenuEvent::Keyboard || !cell)
        return QAbstractScrollArea::contextMenuEvent(event);
    const QPoint middle = cell->rect().center();
    // A context menu event that the cell ignores travels up to its parents. With the reason Other
    // it then takes the ordinary branch above, whereas Keyboard would send it to the cell again.
    QContextMenuEvent there(QContextMenuEvent::Other, middle, cell->mapToGlobal(middle));
    QApplication::sendEvent(cell, &there);
}
