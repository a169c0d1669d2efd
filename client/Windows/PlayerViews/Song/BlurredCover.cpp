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
    small_ = cover.isNull()
                 ? QImage()
                 : cover.scaled(smallSide, smallSide, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    small_.setDevicePixelRatio(1);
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
        if (!small_.isNull()) {
            QImage blurred(small_.size(), QImage::Format_RGB32);
            blurred.fill(LQStyle::currentStyle()->CC1); // a cover may have clear parts
            QPainter(&blurred).drawImage(0, 0, small_);
            blurred = LQImageUtils::stackBlur(blurred, blurRadius);
            QSizeF large = blurred.size();
            large.scale(size(), Qt::KeepAspectRatioByExpanding);
            painter.drawImage(
                QRectF(QPointF((width() - large.width()) / 2, (height() - large.height()) / 2), large),
                blurred);
        }
        painter.fillRect(rect(), veil_);
    }
    QPainter(this).drawPixmap(event->rect(), ground_,
                              QRectF(event->rect().topLeft() * scale, event->rect().size() * scale).toRect());
}
