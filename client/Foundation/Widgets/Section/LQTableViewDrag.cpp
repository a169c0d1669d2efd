// Rows dragged out of a table and things dropped into it.
#include "LQTableView.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"

#include <QDrag>
#include <QDragMoveEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QTimerEvent>

namespace {

// A line between two rows or a frame around one.
class DropMark : public QWidget {
public:
    explicit DropMark(QWidget* parent) : QWidget(parent) { setAttribute(Qt::WA_TransparentForMouseEvents); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QColor accent = LQStyle::currentStyle()->CA0;
        // The height alone tells the two shapes apart: showDrop() makes the mark lineHeight high
        // for a gap and as high as the row for a frame.
        if (height() <= DropMark::lineHeight)
            painter.fillRect(rect(), accent);
        else {
            painter.setPen(QPen(accent, 2));
            // Drawn one pixel inside the edge, so that the pen, two wide, is not cut off by the
            // widget.
            painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), 3, 3);
        }
    }

public:
    static constexpr int lineHeight = 2;
};

constexpr int edgeZone = 28; // near an edge the list scrolls on under a drag

// Faint, so that the mark shows through where the row would drop.
QPixmap dragPicture(QWidget& cell) {
    const QPixmap whole = cell.grab();
    QPixmap faint(whole.size());
    // The grabbed size is in device pixels. With the same ratio on both pixmaps the copy fills the
    // new one exactly on a scaled screen.
    faint.setDevicePixelRatio(whole.devicePixelRatio());
    faint.fill(Qt::transparent);
    QPainter painter(&faint);
    painter.setOpacity(0.6);
    painter.drawPixmap(0, 0, whole);
    return faint;
}

} // namespace

void LQTableView::startDrag(int row) {
    std::unique_ptr<QMimeData> content =
        dataSource_.ask(nullptr, &LQTableViewDataSource::pasteboardWriterForRow, row);
    // Cleared even if the data source offers nothing, so that further moves of this press do not
    // ask again and its release does not count as a click.
    pressedRow_ = -1;
    if (!content)
        return;
    auto* drag = new QDrag(this);
    // The drag takes over the data, hence release() and not get().
    drag->setMimeData(content.release());
    unhighlightRows();
    if (QWidget* cell = cellForRow(row)) {
        drag->setPixmap(dragPicture(*cell));
        // The press point relative to the cell keeps the picture under the pointer where it was
        // grabbed.
        drag->setHotSpot(pressedAt_ - cell->pos());
    }
    drag->exec(Qt::MoveAction | Qt::CopyAction, Qt::MoveAction);
}

// Turns a pointer position into a place to drop and the action that the data source allows there.
// The scroll value is added because row positions count from the top of the list, not of the
// viewport.
std::pair<Qt::DropAction, LQTableDrop> LQTableView::dropAt(const QDropEvent& event) const {
    const int y = event.position().toPoint().y() + verticalScrollBar()->value();
    const auto validate = [&](const LQTableDrop& drop) {
        return dataSource_.ask(Qt::IgnoreAction, &LQTableViewDataSource::validateDrop, event, drop);
    };
    const auto row = positions_.rowAt(y);
    if (!row) {
        // Outside the rows the drop goes before the first or after the last one. An empty table
        // gives the gap at 0 either way.
        const LQTableDrop end{y < 0 ? 0 : rowCount(), true};
        return {validate(end), end};
    }
    // The middle half of a row means the row itself; where that is refused, the nearer gap.
    const int height = positions_.height(*row);
    const int inside = y - positions_.top(*row);
    // In a row 40 high, 10 to 29 asks for the row itself, 0 to 9 for the gap above and 30 to 39
    // for the gap below. If the row refuses at 15, the gap above is tried; at 25, the one below.
    if (inside >= height / 4 && inside < height - height / 4) {
        const LQTableDrop onto{*row, false};
        if (const Qt::DropAction action = validate(onto); action != Qt::IgnoreAction)
            return {action, onto};
    }
    const LQTableDrop gap{*row + (inside >= height / 2), true};
    return {validate(gap), gap};
}

void LQTableView::showDrop(const std::optional<LQTableDrop>& drop) {
    if (!drop) {
        edgeScroll_.stop();
        delete std::exchange(dropMark_, nullptr);
        return;
    }
    if (!dropMark_)
        dropMark_ = new DropMark(viewport());
    // For a drop after the last row, drop->row equals the row count. top() still has an entry for
    // that, the end of the list.
    const int top = positions_.top(drop->row) - verticalScrollBar()->value();
    if (drop->above)
        dropMark_->setGeometry(
            0, std::clamp(top - DropMark::lineHeight / 2, 0, viewport()->height() - DropMark::lineHeight),
            viewport()->width(), DropMark::lineHeight);
    else
        dropMark_->setGeometry(0, top, viewport()->width(), positions_.height(drop->row));
    dropMark_->raise();
    dropMark_->show();
}

void LQTableView::dragEnterEvent(QDragEnterEvent* event) {
    // Qt sends move events only after the enter event is accepted. Whether a drop is possible is
    // decided in dragMoveEvent().
    event->acceptProposedAction();
}

void LQTableView::dragMoveEvent(QDragMoveEvent* event) {
    const auto [action, drop] = dropAt(*event);
    showDrop(action == Qt::IgnoreAction ? std::nullopt : std::optional(drop));
    if (action == Qt::IgnoreAction) {
        event->ignore();
    } else {
        event->setDropAction(action);
        event->accept();
    }
    const int y = event->position().toPoint().y();
    // In a viewport 300 high, y below 28 scrolls up and y from 272 scrolls down. This follows
    // showDrop(), which stops the timer on a refusal, so the list scrolls on even over places that
    // refuse the drop.
    edgeStep_ = y < edgeZone ? -6 : y >= viewport()->height() - edgeZone ? 6 : 0;
    if (edgeStep_ == 0)
        edgeScroll_.stop();
    else if (!edgeScroll_.isActive())
        edgeScroll_.start(16, this);
}

void LQTableView::timerEvent(QTimerEvent* event) {
    if (event->timerId() == edgeScroll_.timerId())
        scroller_->scrollTo(verticalScrollBar()->value() + edgeStep_, false);
    else
        QAbstractScrollArea::timerEvent(event);
}

void LQTableView::dragLeaveEvent(QDragLeaveEvent*) {
    showDrop({});
}

void LQTableView::dropEvent(QDropEvent* event) {
    const auto [action, drop] = dropAt(*event);
    // The mark and the edge scrolling end before acceptDrop, which may change the rows that the
    // mark was placed by.
    showDrop({});
    event->setDropAction(action);
    if (action != Qt::IgnoreAction &&
        dataSource_.ask(false, &LQTableViewDataSource::acceptDrop, *event, drop))
        event->accept();
    else
        event->ignore();
}
