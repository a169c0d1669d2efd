#pragma once

#include <QMargins>

class QWidget;

namespace platform {

// Whether windows may be see-through: without a compositor, transparent pixels come out black.
bool canSeeThroughWindows();

// Blurs what lies behind the window, but for these margins of it. False where
// the desktop can't. Once the window has been shown.
bool blurBehindWindow(const QWidget* window, const QMargins& margins = {});

} // namespace platform
