/*
 * Paints a plain box from stored colours, border and radius; each setter stores its value and asks
 * for a repaint. The panel classes fetch their background from the current style whenever they are
 * told that it changed.
 */
#include "LQView.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

LQView::LQView(QWidget* parent) : QWidget(parent) {}

void LQView::setBackgroundColor(const QColor& color) {
    background_ = color;
    update();
}

void LQView::setBackgroundStyle(const QString& key) {
    styleKey_ = key;
    setBackgroundColor(LQStyle::currentStyle()->colorForKey(key));
}

void LQView::setCornerRadius(double points) {
    radius_ = points;
    update();
}

void LQView::setBorder(double width, const QColor& color) {
    borderWidth_ = width;
    borderColor_ = color;
    update();
}

void LQView::paintEvent(QPaintEvent*) {
    if (!background_.isValid() && borderWidth_ <= 0)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing, radius_ > 0);
    // An invalid background still lets the border be drawn, around an empty middle.
    painter.setBrush(background_.isValid() ? QBrush(background_) : QBrush(Qt::NoBrush));
    painter.setPen(borderWidth_ > 0 ? QPen(borderColor_, borderWidth_) : QPen(Qt::NoPen));
    // A pen is centred on its path, so half the width goes inwards: a border of 2 is drawn on a
    // path 1 inside the edge and isn't cut off.
    const double inset = borderWidth_ / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), radius_, radius_);
}

QColor LQPrimaryBackgroundView::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CC1;
}

void LQPrimaryBackgroundView::viewDidChangeStyle() {
    // Asks the virtual method, so a subclass changes its colour by overriding that alone.
    setBackgroundColor(prefersBackgroundColor());
}

QColor LQSecondaryBackgroundView::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CC2;
}
