#pragma once

#include <QColor>
#include <QImage>

// Pictures carry their device pixel ratio; sizes are in points. Main thread only.
namespace LQImageUtils {

// The largest scale among the screens, at least 1.
double screenScale();

// A picture of the application (resources/icons) for the sharpest screen, in its
// own size or so many points high. Null when there is none.
QImage imageNamed(const QString& name, int height = 0);
// Such a picture that was kept, tinted or not, as it would be made now: a sharper screen may have
// come since. Any other picture itself. For whoever paints what it keeps.
QImage forTodaysScreens(const QImage& image);

QSizeF sizeInPoints(const QImage& image);

// The picture's shape in one colour. An invalid colour gives the picture itself.
QImage imageWithTintColor(const QImage& image, const QColor& color);
QImage imageWithColor(const QColor& color, QSizeF size, double cornerRadius);
// The part `source` (points; all of it when null) scaled to `size`.
QImage resize(const QImage& image, QSizeF size, QRectF source = {});

// Radius in pixels; below 1 the picture itself. Transparency stays sharp.
QImage stackBlur(const QImage& image, int radius);

} // namespace LQImageUtils
