#pragma once

#include <QMouseEvent>

#include <optional>

// Lets the user drag a window by its background. The window passes its mouse events on.
class WindowDrag {
public:
    void press(const QMouseEvent* event) { grabbedAt_ = event->position().toPoint(); }
    // The window manager takes over from here on.
    void move(const QWidget* window, const QMouseEvent* event);
    void release() { grabbedAt_.reset(); }

private:
    std::optional<QPoint> grabbedAt_;
};
