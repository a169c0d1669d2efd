#pragma once

class QRegion;
class QWidget;

namespace platform {

// Whether windows may be see-through: without a compositor, transparent pixels come out black.
bool canSeeThroughWindows();

// Blurs what lies behind the window under this part of the view; an empty part,
// or the view's end, takes the blur away again. False where the desktop can't.
// Asks the desktop: call it when the view shows, hides or changes its size, not
// each time it is painted.
bool blurBehind(const QWidget* view, const QRegion& part);

} // namespace platform
