/*
 * Turns font sizes into window sizes and back, and picks where the window may stand. Both
 * directions use the same text measure and margins, so a size made for a font step gives that step
 * again. Nothing is kept between calls.
 */
#include "DesktopLyricGeometry.h"

#include "Widgets/Style/LQStyle.h"

#include <QFontMetrics>

namespace {

constexpr int measuredLetters = 18; // of full width: as wide as the font is high
constexpr int heightToSpare = 10;
constexpr QRectF usualFrame(300, 50, 800, 100);

QSize textSize(int fontSize) {
    return {measuredLetters * fontSize, QFontMetrics(LQStyle::fontWithSize(fontSize)).height()};
}

// What the window has beyond the text.
QSize margins() {
    // In width 496 - 18 * 18 = 172, whatever the font size.
    return DesktopLyricGeometry::minSize - textSize(DesktopLyricGeometry::minFontSize) -
           QSize(0, heightToSpare);
}

} // namespace

QSize DesktopLyricGeometry::windowSizeForFontSize(int fontSize) {
    // Whole steps only: 21 gives 3 / 2 = 1 step, so 20, and a width of 172 + 360 = 532.
    const int steps = std::clamp(fontSize - minFontSize, 0, maxFontSize - minFontSize) / fontSizeGap;
    return margins() + textSize(minFontSize + steps * fontSizeGap);
}

int DesktopLyricGeometry::fontSizeForWindowSize(const QSize& size) {
    const QSize room = size - margins();
    int fontSize = maxFontSize;
    // Ends at the largest step that fits both ways, or at the smallest even if that doesn't fit.
    while (fontSize > minFontSize && textSize(fontSize).expandedTo(room) != room)
        fontSize -= fontSizeGap;
    return fontSize;
}

QRectF DesktopLyricGeometry::visibleDesktopWindowFrame(const QRectF& frame, const QList<QRectF>& screens) {
    for (const QRectF& screen : screens) {
        const QRectF seen = screen & frame;
        // Parts on two screens aren't added up; one screen must show enough.
        if (!frame.isEmpty() && seen.width() * 2 >= frame.width() && seen.height() * 2 >= frame.height())
            return frame;
    }
    return usualFrame;
}

QRectF DesktopLyricGeometry::firstDesktopWindowFrame(const QRectF& mainWindow, const QRectF& screen,
                                                     int fontSize) {
    const double playBarHeight = LQStyle::currentStyle()->safeAreaInsets.bottom();
    QRectF frame = usualFrame;
    if (!frame.intersects({mainWindow.x(), mainWindow.y(), mainWindow.width(), playBarHeight}))
        return frame;
    frame.setSize(windowSizeForFontSize(fontSize).expandedTo(minSize));
    // With y counted upwards, y() is the lower edge and bottom() the upper one.
    const double below = mainWindow.y() - frame.height();
    const double highest = screen.bottom() - frame.height();
    frame.moveTop(below >= screen.y() ? below : std::min(mainWindow.bottom(), highest));
    return frame;
}

QRectF DesktopLyricGeometry::flipped(const QRectF& frame, double firstScreenHeight) {
    // Its own inverse: with a screen height of 1080 and a frame height of 100, y = 50 gives 930,
    // and 930 gives 50.
    return {frame.x(), firstScreenHeight - frame.bottom(), frame.width(), frame.height()};
}
