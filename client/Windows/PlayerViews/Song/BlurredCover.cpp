#include "BlurredCover.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

namespace {

// Enlarged some twenty times, such a picture has no edge left.
constexpr int smallSide = 64;
constexpr int blurRadius = 10;
constexpr int fadeTime = 350; // ms, as the covers' own

// So slow a change of colour has steps as wide as a finger; mixed in a fine
// pattern, neighbouring steps flow into each other.
QImage dithered(const QImage& deep) {
    constexpr uint pattern[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    QImage result(deep.size(), QImage::Format_RGB32);
    result.setDevicePixelRatio(deep.devicePixelRatio());
    for (int y = 0; y < deep.height(); ++y) {
        const auto* const from = reinterpret_cast<const QRgba64*>(deep.constScanLine(y));
        auto* const to = reinterpret_cast<QRgb*>(result.scanLine(y));
        for (int x = 0; x < deep.width(); ++x) {
            const uint share = pattern[y % 4][x % 4] * 4096 + 2048;
            const auto step = [share](uint value) { return int((value * 255 + share) >> 16); };
            to[x] = qRgb(step(from[x].red()), step(from[x].green()), step(from[x].blue()));
        }
    }
    return result;
}

} // namespace

BlurredCover::BlurredCover(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    fade_.setDuration(fadeTime);
    fade_.setEasingCurve(QEasingCurve::InOutQuad);
    fade_.setStartValue(0.0);
    fade_.setEndValue(1.0);
    connect(&fade_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(&fade_, &QVariantAnimation::finished, this, [this] { previousGround_ = {}; });
}

void BlurredCover::setImage(const QImage& cover) {
    small_ = cover.isNull()
                 ? QImage()
                 : cover.scaled(smallSide, smallSide, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    small_.setDevicePixelRatio(1);
    if (isVisible() && !ground_.isNull()) {
        previousGround_ = ground_;
        fade_.start();
    }
    ground_ = {};
    update();
}

void BlurredCover::setVeil(const QColor& color) {
    veil_ = color;
    ground_ = {};
    update();
}

void BlurredCover::makeGround() {
    const double scale = devicePixelRatioF();
    QImage deep(size() * scale, QImage::Format_RGBX64);
    deep.setDevicePixelRatio(scale);
    deep.fill(LQStyle::currentStyle()->CC1);
    QPainter painter(&deep);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (!small_.isNull()) {
        QImage blurred(small_.size(), QImage::Format_RGB32);
        blurred.fill(LQStyle::currentStyle()->CC1); // a cover may have clear parts
        QPainter(&blurred).drawImage(0, 0, small_);
        blurred = LQImageUtils::stackBlur(blurred, blurRadius);
        QSizeF large = blurred.size();
        large.scale(size(), Qt::KeepAspectRatioByExpanding);
        painter.drawImage(
            QRectF(QPointF((width() - large.width()) / 2, (height() - large.height()) / 2), large), blurred);
    }
    painter.fillRect(rect(), veil_);
    painter.end();
    ground_ = QPixmap::fromImage(dithered(deep));
}

void BlurredCover::paintEvent(QPaintEvent* event) {
    const double scale = devicePixelRatioF();
    if (ground_.size() != size() * scale)
        makeGround();
    QPainter painter(this);
    const QRect part = QRectF(event->rect().topLeft() * scale, event->rect().size() * scale).toRect();
    if (previousGround_.size() == ground_.size()) {
        painter.drawPixmap(event->rect(), previousGround_, part);
        painter.setOpacity(fade_.currentValue().toDouble());
    }
    painter.drawPixmap(event->rect(), ground_, part);
}
