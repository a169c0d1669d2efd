#pragma once

#include <QList>
#include <QRectF>

// The desktop lyric's font grows with its window, and the other way round.
namespace DesktopLyricGeometry {

constexpr int minFontSize = 18;
constexpr int maxFontSize = 44;
constexpr int fontSizeGap = 2;

constexpr QSize minSize{496, 72}; // fits the smallest font
constexpr QSize maxSize{1440, 210};

// For sizes between two steps, and beyond them, the next one that there is.
QSize windowSizeForFontSize(int fontSize);
int fontSizeForWindowSize(const QSize& size);

// The frame, if half of it each way is on one of the screens; else the usual one.
// Frames have their origin at the lower left, as settings keep them.
QRectF visibleDesktopWindowFrame(const QRectF& frame, const QList<QRectF>& screens);

// The usual one, but where that would take the play bar's clicks: below the main
// window then, or where there is no room, over its upper edge, no larger than its text needs.
QRectF firstDesktopWindowFrame(const QRectF& mainWindow, const QRectF& screen, int fontSize);

// Between that form and the desktop's own, from the upper left of the first screen down.
QRectF flipped(const QRectF& frame, double firstScreenHeight);

} // namespace DesktopLyricGeometry
