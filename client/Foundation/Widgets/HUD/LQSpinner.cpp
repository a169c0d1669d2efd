#include "LQSpinner.h"

#include <QPainter>

namespace {

// A turn. More look no smoother at this size and cost the processor twice as much.
constexpr int steps = 30;

} // namespace

LQSpinner::LQSpinner(QWidget* parent) : QWidget(parent) {
    turn.setStartValue(0);
    turn.setEndValue(steps);
    turn.setDuration(900);
    turn.setLoopCount(-1);
    connect(&turn, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void LQSpinner::setColor(const QColor& value) {
    color = value;
    update();
}

void LQSpinner::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double side = std::min(width(), height());
    const double line = side / 12;
    QRectF ring(0, 0, side - line * 2, side - line * 2);
    ring.moveCenter(QRectF(rect()).center());
    QColor faint = color;
    faint.setAlphaF(0.2f);
    painter.setPen(QPen(faint, line));
    painter.drawEllipse(ring);
    painter.setPen(QPen(color, line, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(ring, (90 - turn.currentValue().toInt() * 360 / steps) * 16, -90 * 16);
}

void LQSpinner::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    turn.start();
}

void LQSpinner::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    turn.stop();
}
