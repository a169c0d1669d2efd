/*
 * Accepts these mouse events itself, since Qt would pass an ignored one on to the parent widget.
 */
#include "LQBackgroundView.h"

#include <QEvent>

bool LQBackgroundView::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
        event->accept();
        return true;
    default:
        return QWidget::event(event);
    }
}
