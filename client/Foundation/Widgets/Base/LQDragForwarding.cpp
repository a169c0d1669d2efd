#include "LQDragForwarding.h"

#include <QEvent>

void LQDragForwarding::forward(QWidget* view, QObject* target) {
    auto* forwarding = view->findChild<LQDragForwarding*>({}, Qt::FindDirectChildrenOnly);
    if (!forwarding) {
        forwarding = new LQDragForwarding(view);
        view->installEventFilter(forwarding);
        view->setAcceptDrops(true);
    }
    forwarding->target_ = target;
}

bool LQDragForwarding::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::DragLeave:
    case QEvent::Drop:
        // Not through the event system, which sends a drag back to the view that it entered.
        return target_ && target_->event(event);
    default:
        return false;
    }
}
