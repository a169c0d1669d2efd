#include "LQImageUtils.h"

#include <QCache>
#include <QGuiApplication>
#include <QHash>
#include <QPainter>
#include <QScreen>
#include <QSvgRenderer>
#include <cmath>
#include <functional>
#include <map>
#include <vector>

using namespace Qt::StringLiterals;

namespace LQImageUtils {
namespace {

QImage transparentImage(QSizeF size, double scale) {
    QImage image((size * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    return image;
}

// How each icon is made anew, by its picture's key: copies have the same one until they are drawn on.
QHash<qint64, std::function<QImage()>>& makers() {
    static QHash<qint64, std::function<QImage()>> makers;
    return makers;
}

// One pass of Stack Blur (Mario Klingemann): a sliding sum in which the middle
// pixel weighs r + 1 and each further one less, so the cost doesn't depend on r.
// `step` is the distance of two pixels in bytes.
void blurLine(uchar* line, int length, qsizetype step, int radius, std::vector<uchar>& copy) {
    copy.resize(size_t(length));
    const int weight = (radius + 1) * (radius + 1);
    for (int channel = 0; channel < 3; ++channel) {
        for (int i = 0; i < length; ++i)
            copy[size_t(i)] = line[i * step + channel];
        const auto at = [&](int i) { return int(copy[size_t(std::clamp(i, 0, length - 1))]); };
        int sum = 0, leaving = 0, entering = 0;
        for (int i = -radius; i <= radius; ++i) {
            sum += at(i) * (radius + 1 - std::abs(i));
            (i <= 0 ? leaving : entering) += at(i);
        }
        for (int i = 0; i < length; ++i) {
            line[i * step + channel] = uchar(sum / weight);
            entering += at(i + radius + 1);
            sum += entering - leaving;
            leaving += at(i + 1) - at(i - radius);
            entering -= at(i + 1);
        }
    }
}

} // namespace

double screenScale() {
    double scale = 1;
    for (const QScreen* screen : QGuiApplication::screens())
        scale = std::max(scale, screen->devicePixelRatio());
    return scale;
}

QImage imageNamed(const QString& name, int height) {
    static std::map<std::tuple<QString, int, double>, QImage> images;
    const double scale = screenScale();
    QImage& image = images[{name, height, scale}];
    if (image.isNull()) {
        QSvgRenderer picture(u":/icons/%1.svg"_s.arg(name));
        if (picture.isValid()) {
            const QSizeF own = picture.defaultSize();
            image = transparentImage(height > 0 ? own * height / own.height() : own, scale);
            QPainter painter(&image);
            picture.render(&painter, QRectF({}, sizeInPoints(image)));
            painter.end();
            makers().insert(image.cacheKey(), [=] { return imageNamed(name, height); });
        }
    }
    return image;
}

QImage forTodaysScreens(const QImage& image) {
    if (image.devicePixelRatio() == screenScale())
        return image;
    const auto maker = makers().constFind(image.cacheKey());
    return maker == makers().cend() ? image : std::function(*maker)(); // which may add others
}

QSizeF sizeInPoints(const QImage& image) {
    return image.deviceIndependentSize();
}

QImage imageWithTintColor(const QImage& image, const QColor& color) {
    if (image.isNull() || !color.isValid())
        return image;
    // Covers the icons in both styles with room to spare; a tint costs some 20 µs.
    static QCache<std::pair<qint64, QRgb>, QImage> tinted(1024);
    const std::pair key(image.cacheKey(), color.rgba());
    if (const QImage* known = tinted.object(key))
        return *known;
    QImage result = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&result);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(QRectF({}, sizeInPoints(result)), color);
    painter.end();
    if (makers().contains(image.cacheKey()))
        makers().insert(result.cacheKey(),
                        [=] { return imageWithTintColor(forTodaysScreens(image), color); });
    tinted.insert(key, new QImage(result));
    return result;
}

QImage imageWithColor(const QColor& color, QSizeF size, double cornerRadius) {
    QImage image = transparentImage(size, screenScale());
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawRoundedRect(QRectF({}, size), cornerRadius, cornerRadius);
    return image;
}

QImage resize(const QImage& image, QSizeF size, QRectF source) {
    if (source.isNull())
        source = QRectF({}, sizeInPoints(image));
    const double scale = image.devicePixelRatio();
    QImage result = transparentImage(size, scale);
    QPainter painter(&result);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRectF({}, size), image, QRectF(source.topLeft() * scale, source.size() * scale));
    return result;
}

QImage stackBlur(const QImage& image, int radius) {
    if (radius < 1 || image.isNull())
        return image;
    QImage result = image.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    std::vector<uchar> line;
    const qsizetype stride = result.bytesPerLine();
    uchar* const pixels = result.bits();
    for (int y = 0; y < result.height(); ++y)
        blurLine(pixels + y * stride, result.width(), 4, radius, line);
    for (int x = 0; x < result.width(); ++x)
        blurLine(pixels + x * 4, result.height(), stride, radius, line);
    return result;
}

} // namespace LQImageUtils
