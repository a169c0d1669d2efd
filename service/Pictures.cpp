/*
 * Draws a picture from nothing but its name and returns the encoded bytes. drawPicture() splits
 * the name into title and size, then chooses between a cover, the default note and a plain field
 * with its size written on it. Covers and the note are drawn in a unit square that the painter
 * scales to the image, so their coordinates run from 0 to 1. A cover's title seeds both the random
 * numbers and the base hue, which is why the motifs must take randomness from the generator they
 * are given and colours from the shade function.
 */
#include "Pictures.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRandomGenerator>
#include <QRegularExpression>

#include <array>
#include <functional>
#include <numbers>

namespace service {

namespace {

using Shade = std::function<QColor(double turn, double saturation, double value)>;

// Hills under a sun.
void drawHills(QPainter& painter, QRandomGenerator& random, const Shade& shade) {
    const QPointF sun(0.25 + random.generateDouble() * 0.5, 0.25 + random.generateDouble() * 0.2);
    painter.setBrush(shade(0.5, 0.15, 1));
    painter.drawEllipse(sun, 0.16, 0.16);
    for (int layer = 0; layer < 4; ++layer) {
        // Layers go from back to front, each lower and darker: heights 0.5, 0.62, 0.74, 0.86 and
        // brightness 0.7 down to 0.28.
        const double phase = random.generateDouble() * 6, height = 0.5 + layer * 0.12;
        QPainterPath hills(QPointF(0, 1));
        // The limit is a little above 1 so that rounding in the repeated 0.02 steps can't drop the
        // last point at the right edge.
        for (double x = 0; x <= 1.001; x += 0.02)
            hills.lineTo(x, height + 0.06 * std::sin(phase + x * std::numbers::pi * (1.5 + layer * 0.7)));
        hills.lineTo(1, 1);
        painter.setBrush(shade(0.06 * layer, 0.7, 0.7 - layer * 0.14));
        painter.drawPath(hills);
    }
}

// Rings around a point off the middle.
void drawRings(QPainter& painter, QRandomGenerator& random, const Shade& shade) {
    const QPointF middle(0.2 + random.generateDouble() * 0.6, 0.3 + random.generateDouble() * 0.5);
    // The largest ring comes first, as each smaller one is painted over it; the other way round
    // only the largest would show.
    for (int ring = 9; ring > 0; --ring) {
        painter.setBrush(shade(0.03 * ring, ring % 2 ? 0.25 : 0.7, 0.95 - 0.05 * ring));
        painter.drawEllipse(middle, ring * 0.09, ring * 0.09);
    }
}

// Slanting lines of rain, or light.
void drawStrokes(QPainter& painter, QRandomGenerator& random, const Shade& shade) {
    painter.rotate(20 + random.generateDouble() * 30);
    for (int stroke = 0; stroke < 34; ++stroke) {
        const double length = 0.2 + random.generateDouble() * 0.6;
        // The painter is turned by 20 to 50 degrees about the top left corner, so strokes start as
        // far up as -1 and as far right as 1.5 to reach the corners of the square.
        const QRectF line(random.generateDouble() * 1.5, random.generateDouble() * 1.8 - 1, 0.022, length);
        painter.setBrush(shade(random.generateDouble() * 0.2, 0.3, 0.6 + random.generateDouble() * 0.4));
        painter.drawRoundedRect(line, 0.011, 0.011);
    }
}

// Large leaves that let each other shine through.
void drawLeaves(QPainter& painter, QRandomGenerator& random, const Shade& shade) {
    painter.translate(0.5, 0.55);
    const int count = 5 + int(random.bounded(4));
    for (int leaf = 0; leaf < count; ++leaf) {
        // Rotations add up: five leaves stand 72 degrees apart and close the circle. Each leaf
        // spans -0.49 to 0.01, so they overlap at the centre.
        painter.rotate(360.0 / count);
        painter.setOpacity(0.55);
        painter.setBrush(shade(0.05 * leaf, 0.5, 0.95));
        painter.drawEllipse(QPointF(0, -0.24), 0.13, 0.25);
    }
}

// One of four motifs in neighbouring hues.
void drawCover(QPainter& painter, const QString& title) {
    const quint16 seed = qChecksum(title.toUtf8());
    QRandomGenerator random(seed);
    const double hue = std::fmod(seed * 0.618034, 1.0); // far apart for names that differ by one
    const Shade shade = [hue](double turn, double saturation, double value) {
        // The remainder keeps the hue below 1, as fromHsvF needs: 0.9 turned by 0.5 becomes 0.4.
        return QColor::fromHsvF(float(std::fmod(hue + turn, 1.0)), float(saturation), float(value));
    };
    QLinearGradient sky(0, 0, 1, 1);
    sky.setColorAt(0, shade(0, 0.5, 0.9));
    sky.setColorAt(1, shade(0.12, 0.7, 0.42));
    painter.fillRect(QRectF(0, 0, 1, 1), sky);
    painter.setPen(Qt::NoPen);
    painter.setOpacity(0.85);
    constexpr std::array motifs{drawHills, drawRings, drawStrokes, drawLeaves};
    // The last character picks the motif: "cover1" ends in code 49, and 49 % 4 = 1 gives rings.
    // The title can't be empty, as it starts with "cover".
    motifs[title.back().unicode() % motifs.size()](painter, random, shade);
}

// Of songs without a cover: a note that leaves the ground, by day and by night, as it is.
void drawNote(QPainter& painter) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x99, 0x99, 0x99));
    painter.drawPolygon(QPolygonF({{0.4, 0.3}, {0.68, 0.24}, {0.68, 0.34}, {0.4, 0.4}}));
    // Each stem starts at 0.3, inside the slanting beam at both ends, so no gap shows.
    for (const QPointF& foot : {QPointF(0.4, 0.68), QPointF(0.64, 0.62)}) {
        painter.drawRect(QRectF(foot.x(), 0.3, 0.04, foot.y() - 0.3));
        painter.drawEllipse(foot - QPointF(0.03, 0), 0.07, 0.055);
    }
}

} // namespace

std::string drawPicture(const std::string& name) {
    static const QRegularExpression form(QStringLiteral(R"(^([^@]*)(?:@(\d{1,4})w_(\d{1,4})h_.*)?$)"));
    const auto match = form.match(QString::fromStdString(name));
    const QSize size =
        match.hasCaptured(2) ? QSize(match.captured(2).toInt(), match.captured(3).toInt()) : QSize(500, 500);
    // A malformed size doesn't match at all, and a width or height of 0 makes the size empty; both
    // give an empty string.
    if (!match.hasMatch() || size.isEmpty())
        return {};

    const auto title = match.captured(1).section(u'.', 0, 0);
    const bool isDefault = title == "default";
    QImage image(size, isDefault ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    // Only the note leaves this ground visible; the other two branches paint over the whole image.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    if (title.startsWith(QStringLiteral("cover"))) {
        painter.scale(size.width(), size.height());
        drawCover(painter, title);
    } else if (isDefault) {
        painter.scale(size.width(), size.height());
        drawNote(painter);
    } else {
        painter.fillRect(image.rect(), QColor(90, 120, 160));
        painter.setPen(Qt::white);
        painter.drawText(image.rect(), Qt::AlignCenter,
                         QStringLiteral("%1×%2").arg(size.width()).arg(size.height()));
    }
    // Drawing has to be finished before the image is saved.
    painter.end();

    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, isDefault ? "PNG" : "JPG", 90);
    return bytes.toStdString();
}

} // namespace service
