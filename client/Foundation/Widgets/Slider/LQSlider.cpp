/*
 * Draws a horizontal slider with a round knob and turns the mouse into values. SliderKnobPath
 * serves both directions, from value to pixel in paintEvent() and from pixel to value in the mouse
 * handlers, so a change to it moves both together. Presses and drags end in moveTo(), while the
 * wheel goes through moveByUser() and so emits released() as well.
 */
#include "LQSlider.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Style/LQStyle.h"

#include <QEvent>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr double barHeight = 2;
constexpr double knobDiameter = 12;
} // namespace

LQSlider::LQSlider(QWidget* parent) : SliderBase(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize LQSlider::sizeHint() const {
    return {110, 20};
}

QSize LQSlider::minimumSizeHint() const {
    return {40, 16};
}

// Compares the value once setValue() has clamped it, so a drag that goes on past an end emits
// nothing more.
void LQSlider::moveTo(double fraction) {
    const double before = value();
    setValue(valueAt(fraction));
    if (value() != before)
        emit valueChanged(value());
}

void LQSlider::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    const SliderKnobPath path{double(width())};
    const double middle = height() / 2.0;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    if (!isEnabled())
        painter.setOpacity(0.4);
    painter.setBrush(style->CB2);
    painter.drawRoundedRect(QRectF(0, middle - barHeight / 2, width(), barHeight), 1, 1);
    painter.setBrush(style->CA0);
    painter.drawRoundedRect(QRectF(0, middle - barHeight / 2, path.fillLength(fraction()), barHeight), 1, 1);

    // The path leaves the right end less room than the knob takes.
    const double radius = knobDiameter / 2;
    // At width 110 the full value has its centre at 106; the knob is drawn at 104 so that its
    // radius of 6 still fits.
    const QPointF centre(std::min(path.knobCentre(fraction()), width() - radius), middle);
    painter.setBrush(QColor(0, 0, 0, 90)); // a trace of shadow parts the knob from a white panel
    painter.drawEllipse(centre + QPointF(0, 0.5), radius, radius);
    painter.setBrush(Qt::white);
    painter.drawEllipse(centre, radius - 0.5, radius - 0.5);
    LQDrawFocusRing(painter, this, rect(), 4);
}

void LQSlider::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    const SliderKnobPath path{double(width())};
    const double off = event->position().x() - path.knobCentre(fraction());
    // A press on the knob keeps its distance from the centre, so the knob doesn't jump. At width
    // 110 and half way the centre is 56: a press at 59 gives a grip of 3 and leaves the value, one
    // at 80 gives 0 and moves to (80 - 6) / 100 = 0.74.
    grip_ = std::abs(off) <= knobDiameter / 2 ? off : 0;
    moveTo(path.fractionAt(event->position().x() - grip_));
}

void LQSlider::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() & Qt::LeftButton)
        moveTo(SliderKnobPath{double(width())}.fractionAt(event->position().x() - grip_));
}

void LQSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit released();
}

void LQSlider::wheelEvent(QWheelEvent* event) {
    // A wheel step of 120 moves by 0.05, a finer one of 24 by 0.01.
    moveByUser(fraction() + event->angleDelta().y() / 120.0 * 0.05);
}

void LQSlider::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange)
        update();
}
