/*
 * Paints a pill-shaped switch whose look comes from one animated number between 0 and 1. A toggle
 * sets the direction and sees that the animation runs; each new value asks for a repaint, and the
 * painting reads it back for the blend of the two track colours and for the knob's place.
 */
#include "ToggleSwitch.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

ToggleSwitch::ToggleSwitch(QWidget* parent) : QAbstractButton(parent) {
    setCheckable(true);
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
    slide_.setDuration(140);
    slide_.setStartValue(0.0);
    slide_.setEndValue(1.0);
    connect(&slide_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(this, &QAbstractButton::toggled, this, [this](bool on) {
        slide_.setDirection(on ? QAbstractAnimation::Forward : QAbstractAnimation::Backward);
        // A toggle in mid-slide just turns the running animation round, so the knob goes back from
        // where it is.
        if (slide_.state() != QAbstractAnimation::Running)
            slide_.start();
        // A hidden switch has no slide to show, so it jumps to the end of its way: 140 ms for on,
        // 0 for off.
        if (!isVisible())
            slide_.setCurrentTime(on ? slide_.duration() : 0);
    });
}

void ToggleSwitch::keyPressEvent(QKeyEvent* event) {
    if (!LQPressWithReturn(*this, *event))
        QAbstractButton::keyPressEvent(event);
}

void ToggleSwitch::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    const double radius = height() / 2.0;
    const double way = slide_.currentValue().toDouble();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(style->CB2);
    painter.drawRoundedRect(rect(), radius, radius);
    painter.setOpacity(way);
    painter.setBrush(style->CA0);
    painter.drawRoundedRect(rect(), radius, radius);
    painter.setOpacity(1);
    painter.setBrush(Qt::white);
    // At 40 by 22 the radius is 11, and the centre goes from x = 11 when off to 11 + 18 = 29 when
    // on.
    painter.drawEllipse(QPointF(radius + way * (width() - height()), radius), radius - 2, radius - 2);
    LQDrawFocusRing(painter, this, rect(), radius);
}
