/*
 * Turns mouse, wheel and keys into a fraction of the track, from 0 to 1, and moveTo turns that
 * into a value between the two ends. User input goes through moveTo, which emits valueChanged,
 * whereas setValue stays silent. Painting goes the other way, from value to fraction to the knob's
 * position. SliderKnobPath does the conversion for both drawing and pressing, so they have to use
 * the same width.
 */
#include "LQSlider.h"

#include "SliderGeometry.h"
#include "Style/LQStyle.h"
#include "View/Base/LQFocusRing.h"

#include <QEvent>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr double barHeight = 2;
constexpr double knobDiameter = 12;
} // namespace

LQSlider::LQSlider(QWidget* parent) : QWidget(parent) {
    // Reached with the Tab key only; a click does not take the focus from where the user is
    // typing.
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void LQSlider::setValue(double value) {
    // Unlike std::clamp this is defined even while the ends are crossed. From the defaults, a new
    // minimum of 10 leaves the value at 1, the old maximum; a maximum of 20 then lifts it to 10.
    const double kept = std::min(std::max(value, minimum), maximum);
    if (std::exchange(current, kept) != kept)
        update();
}

void LQSlider::setMinValue(double value) {
    minimum = value;
    setValue(current);
    // The knob moves with the range even if the value stays the same, and setValue would not
    // repaint then.
    update();
}

void LQSlider::setMaxValue(double value) {
    maximum = value;
    setValue(current);
    update();
}

QSize LQSlider::sizeHint() const {
    return {110, 20};
}

QSize LQSlider::minimumSizeHint() const {
    return {40, 16};
}

double LQSlider::fraction() const {
    return lqFraction(current, minimum, maximum);
}

void LQSlider::moveTo(double fraction) {
    const double before = current;
    setValue(minimum + (maximum - minimum) * std::clamp(fraction, 0.0, 1.0));
    // Compares the value as kept, so pushing on against an end emits nothing.
    if (current != before)
        emit valueChanged(current);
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
    // At a width of 110 the centre goes no further than 104, which keeps the knob's radius of 6
    // inside.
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
    // A press on the knob keeps its distance from the centre, so the knob does not jump: with the
    // centre at 50, a press at 53 gives a grip of 3 and still asks for 50. A press at 70 misses
    // the knob, so the grip is 0 and the knob goes there.
    grip = std::abs(off) <= knobDiameter / 2 ? off : 0;
    moveTo(path.fractionAt(event->position().x() - grip));
}

void LQSlider::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() & Qt::LeftButton)
        moveTo(SliderKnobPath{double(width())}.fractionAt(event->position().x() - grip));
}

void LQSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit released();
}

void LQSlider::wheelEvent(QWheelEvent* event) {
    // A usual wheel notch is 120, which moves the knob by a twentieth of the range: 10 on a range
    // of 0 to 200.
    moveTo(fraction() + event->angleDelta().y() / 120.0 * 0.05);
    // Wheel and keys have no moment of letting go, so each step counts as finished.
    emit released();
}

void LQSlider::keyPressEvent(QKeyEvent* event) {
    const auto moved = lqFractionAfterKey(event->key(), fraction());
    // Keys that do not move the knob go to QWidget, which lets the parent have them.
    if (!moved)
        return QWidget::keyPressEvent(event);
    moveTo(*moved);
    emit released();
}

void LQSlider::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange)
        update();
}
