#include "LQSpinner.h"

#include <QPainter>

namespace {

// A turn. More look no smoother at this size and cost the processor twice as much.
constexpr int steps = 30;

} // namespace

LQSpinner::LQSpinner(QWidget* parent) : QWidget(parent) {
    turn_.setStartValue(0);
    turn_.setEndValue(steps);
    turn_.setDuration(900);
    turn_.setLoopCount(-1);
    connect(&turn_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void LQSpinner::setColor(const QColor& value) {
    color_ = value;
    update();
}

void LQSpinner::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double side = std::min(width(), height());
    const double line = side / 12;
    QRectF ring(0, 0, side - line * 2, side - line * 2);
    ring.moveCenter(QRectF(rect()).center());
    QColor faint = color_;
    faint.setAlphaF(0.2f);
    painter.setPen(QPen(faint, line));
    painter.drawEllipse(ring);
    painter.setPen(QPen(color_, line, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(ring, (90 - turn_.currentValue().toInt() * 360 / steps) * 16, -90 * 16);
}

void LQSpinner::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    turn_.start();
}

void LQSpinner::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    turn_.stop();
}
