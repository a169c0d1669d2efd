/*
 * Keeps one desktop lyric window for the whole program: built at the first show, closed and shown
 * again after that.
 */
#include "LQLyric.h"

#include "DesktopLyricWindow.h"
#include "Widgets/Window/LQWindow.h"

namespace {

// Made when it is first shown.
QPointer<DesktopLyricWindow> window;
QPointer<const QWidget> mainWindow;

// Deleted by its parent, and the window with it as a member; the QPointer then reads null, so
// asking or dismissing stays possible.
struct Owner : QObject {
    Owner() : QObject(LQWindow::ownerUntilTheEnd()) { window = &window_; }
    DesktopLyricWindow window_;
};

} // namespace

bool LQLyric::desktopLyricHidden() {
    return !window || !window->isVisible();
}

void LQLyric::toggleDesktopLyricWindow() {
    desktopLyricHidden() ? showDesktopLyricWindow() : dismissDesktopLyricWindow();
}

void LQLyric::showDesktopLyricWindow() {
    if (!window)
        new Owner; // its parent's
    window->appear(mainWindow);
}

void LQLyric::dismissDesktopLyricWindow() {
    if (window)
        window->close();
}

void LQLyric::setMainWindow(const QWidget* window) {
    mainWindow = window;
}
