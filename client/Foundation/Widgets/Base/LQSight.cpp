/*
 * Watches both a view and its window, and reports when the two together change between seen and
 * unseen.
 */
#include "LQSight.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

LQSight::LQSight(QWidget* view) : QObject(view), view_(*view) {
    view->installEventFilter(this);
    // Nobody is connected yet, so a view that is already in sight shows only in isSeen().
    update();
}

bool LQSight::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Show || event->type() == QEvent::Hide || event->type() == QEvent::Expose)
        update();
    return false;
}

void LQSight::update() {
    QWindow* const window = view_.window()->windowHandle();
    // The native window can appear or change after construction, so the filter moves along with
    // it.
    if (window != window_) {
        if (window_)
            window_->removeEventFilter(this);
        window_ = window;
        if (window)
            window->installEventFilter(this);
    }
    const bool isSeen = view_.isVisible() && window && window->isExposed();
    // The new value is stored before the signal, so a listener that asks isSeen() gets the same
    // answer.
    if (std::exchange(isSeen_, isSeen) != isSeen)
        emit changed(isSeen);
}
