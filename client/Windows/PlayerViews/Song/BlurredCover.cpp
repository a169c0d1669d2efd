#include "BlurredCover.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

namespace {

// Enlarged some twenty times, such a picture has no edge left.
constexpr int smallSide = 64;
constexpr int blurRadius = 10;

} // namespace

BlurredCover::BlurredCover(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void BlurredCover::setImage(const QImage& cover) {
    blurred_ = cover.isNull()
                   ? QImage()
                   : LQImageUtils::stackBlur(
                         cover.scaled(smallSide, smallSide, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
                         blurRadius);
    blurred_.setDevicePixelRatio(1);
    ground_ = {};
    update();
}

void BlurredCover::setVeil(const QColor& color) {
    veil_ = color;
    ground_ = {};
    update();
}

void BlurredCover::paintEvent(QPaintEvent* event) {
    const double scale = devicePixelRatioF();
    if (ground_.size() != size() * scale) {
        ground_ = QPixmap(size() * scale);
        ground_.setDevicePixelRatio(scale);
        ground_.fill(LQStyle::currentStyle()->CC1);
        QPainter painter(&ground_);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        if (!blurred_.isNull()) {
            QSizeF large = blurred_.size();
            large.scale(size(), Qt::KeepAspectRatioByExpanding);
            painter.drawImage(
                QRectF(QPointF((width() - large.width()) / 2, (height() - large.height()) / 2), large),
                blurred_);
        }
        painter.fillRect(rect(), veil_);
    }
    QPainter(this).drawPixmap(event->rect(), ground_,
                              QRectF(event->rect().topLeft() * scale, event->rect().size() * scale).toRect());
}
