#include "Pictures.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRandomGenerator>
#include <QRegularExpression>

#include <numbers>

namespace service {

namespace {

// Bands, discs and a soft light in three neighbouring hues.
void drawCover(QPainter& painter, const QString& title) {
    QRandomGenerator random(qHash(title, 7));
    const double hue = random.generateDouble();
    const auto shade = [&](double turn, double saturation, double value) {
        return QColor::fromHsvF(float(std::fmod(hue + turn, 1.0)), float(saturation), float(value));
    };
    QLinearGradient sky(0, 0, 1, 1);
    sky.setColorAt(0, shade(0, 0.55, 0.95));
    sky.setColorAt(1, shade(0.12, 0.75, 0.45));
    painter.fillRect(QRectF(0, 0, 1, 1), sky);
    painter.setPen(Qt::NoPen);

    const QPointF sun(0.25 + random.generateDouble() * 0.5, 0.25 + random.generateDouble() * 0.2);
    painter.setBrush(shade(0.5, 0.15, 1));
    painter.setOpacity(0.85);
    painter.drawEllipse(sun, 0.16, 0.16);

    for (int layer = 0; layer < 4; ++layer) {
        const double phase = random.generateDouble() * 6, height = 0.5 + layer * 0.12;
        QPainterPath hills(QPointF(0, 1));
        for (double x = 0; x <= 1.001; x += 0.02)
            hills.lineTo(x, height + 0.06 * std::sin(phase + x * std::numbers::pi * (1.5 + layer * 0.7)));
        hills.lineTo(1, 1);
        painter.setBrush(shade(0.06 * layer, 0.7, 0.7 - layer * 0.14));
        painter.drawPath(hills);
    }
}

} // namespace

std::string drawPicture(const std::string& name) {
    static const QRegularExpression form(QStringLiteral(R"(^([^@]*)(?:@(\d{1,4})w_(\d{1,4})h_.*)?$)"));
    const auto match = form.match(QString::fromStdString(name));
    const QSize size =
        match.hasCaptured(2) ? QSize(match.captured(2).toInt(), match.captured(3).toInt()) : QSize(500, 500);
    if (!match.hasMatch() || size.isEmpty())
        return {};

    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    const auto title = match.captured(1).section(u'.', 0, 0);
    if (title.startsWith(QStringLiteral("cover"))) {
        painter.scale(size.width(), size.height());
        drawCover(painter, title);
    } else {
        painter.fillRect(image.rect(), QColor(90, 120, 160));
        painter.setPen(Qt::white);
        painter.drawText(image.rect(), Qt::AlignCenter,
                         QStringLiteral("%1×%2").arg(size.width()).arg(size.height()));
    }
    painter.end();

    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "JPG", 90);
    return bytes.toStdString();
}

} // namespace service
