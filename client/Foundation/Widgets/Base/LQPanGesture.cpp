/*
 * An event filter, owned by the view it watches, turns mouse moves into moves of the view. A press
 * notes the place, moves beyond the drag distance start the drag, and the release ends it.
 */
#include "LQPanGesture.h"

#include <QApplication>
#include <QMouseEvent>

void LQPanGesture::addInsideOfSuperBounds(QWidget* view) {
    view->installEventFilter(new LQPanGesture(view));
}

LQPanGesture::LQPanGesture(QWidget* view) : QObject(view) {}

bool LQPanGesture::eventFilter(QObject* watched, QEvent* event) {
    auto* const view = static_cast<QWidget*>(watched);
    if (event->type() == QEvent::MouseButtonPress) {
        grabbedAt_ = static_cast<QMouseEvent*>(event)->position().toPoint();
        dragging_ = false;
    } else if (event->type() == QEvent::MouseButtonRelease) {
        // The release after a drag is no click.
        return std::exchange(dragging_, false);
    } else if (event->type() == QEvent::MouseMove && view->parentWidget()) {
        const auto* const move = static_cast<QMouseEvent*>(event);
        // Positions are relative to the view, which follows the pointer, so grabbedAt_ stays as it
        // is: grabbed at x 10 with the pointer now at 25, the view moves by 15 and the pointer is
        // at 10 again.
        const QPoint way = move->position().toPoint() - grabbedAt_;
        if (!(move->buttons() & Qt::LeftButton) ||
            (!dragging_ && way.manhattanLength() < QApplication::startDragDistance()))
            return false;
        dragging_ = true;
        const QSize room = view->parentWidget()->size() - view->size();
        const QPoint place = view->pos() + way;
        // The upper bound goes last because it can be negative: a view 120 wide in a parent of 100
        // has a room of -20 and stays at -20.
        view->move(std::min(std::max(place.x(), 0), room.width()),
                   std::min(std::max(place.y(), 0), room.height()));
        return true;
    }
    return false;
}
