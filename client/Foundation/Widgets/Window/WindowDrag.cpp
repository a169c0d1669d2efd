#include "WindowDrag.h"

#include <QApplication>
#include <QWindow>

void WindowDrag::move(const QWidget* window, const QMouseEvent* event) {
    // Not at the press: the window manager would take the rest of a double click, and after
    // a short tap it would wait for a release that has been, with the window at the pointer.
    if (!grabbedAt_ ||
        (event->position().toPoint() - *grabbedAt_).manhattanLength() < QApplication::startDragDistance())
        return;
    release();
    window->windowHandle()->startSystemMove();
}
