#pragma once

#include <Qt>

#include <functional>

class QObject;
class QRect;
class QRegion;
class QScreen;
class QWidget;
class QWindow;

namespace platform {

// Whether windows may be see-through: without a compositor, transparent pixels come out black.
bool canSeeThroughWindows();

// Whether a tool window comes up where it is put, and goes without the keyboard when it declines it.
bool honorsToolWindows();

// For a window that only tells or offers something: it keeps its place, and leaves the keyboard alone.
Qt::WindowFlags passiveWindow();

// Whether the desktop gives windows their sizes, and Qt would draw beyond one that is less than the least.
bool tilesWindows();

// Maximises, fills the screen or minimises, or ends that, and leaves the window's other states alone.
void changeState(QWidget* window, Qt::WindowState state, bool on);

// Whether all windows are out of the way ("show desktop"). Where one comes up
// meanwhile, some desktops leave all others minimised.
bool isDesktopShown();

// Whether the desktop's "Quit" does no more than to close all windows of an application.
bool quitsByClosingWindows();

// Has windows come up where they are put, and leave the keyboard alone if they
// decline it. Once, after the application object exists.
void watchWindowsComeUp();

// Keeps a tool window that has no parent in sight while another application is
// in use and on every workspace, and out of the task bar. Call it each time that
// the window has come up.
void detachFromApplication(const QWindow* window);

// Keeps a tool window on top, where it doesn't hold back other programs' new windows. Before it shows.
void stayOnTop(QWidget* window);

// The same, and beneath every full screen. On some desktops it then lies exactly where it is put, if need be
// under their own panels, and the user can't move it.
void stayBelowFullScreen(QWidget* window);

// What the desktop's own panels leave free of the screen.
QRect freePart(const QScreen* screen);

// Calls back, until `context` goes, when that changes and QScreen may not tell, as beside a second screen.
void whenFreePartsChange(QObject* context, std::function<void()> changed);

// Shows the window above all others and gives it the keyboard. For what the user
// asks for, if need be in another application; nothing else may take the keyboard away.
void bringToFront(QWidget* window);

// Blurs what lies behind the window under this part of the view; an empty part,
// or the view's end, takes the blur away again. False where the desktop can't.
// Asks the desktop: call it when the view shows, hides or changes its size, not
// each time it is painted.
bool blurBehind(const QWidget* view, const QRegion& part);

} // namespace platform
