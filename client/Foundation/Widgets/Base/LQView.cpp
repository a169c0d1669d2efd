#include "LQView.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

LQView::LQView(QWidget* parent) : QWidget(parent) {}

void LQView::setBackgroundColor(const QColor& color) {
    background = color;
    update();
}

void LQView::setBackgroundStyle(const QString& key) {
    styleKey = key;
    setBackgroundColor(LQStyle::currentStyle()->colorForKey(key));
}

void LQView::setCornerRadius(double points) {
    radius = points;
    update();
}

void LQView::setBorder(double width, const QColor& color) {
    borderWidth = width;
    borderColor = color;
    update();
}

void LQView::paintEvent(QPaintEvent*) {
    if (!background.isValid() && borderWidth <= 0)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing, radius > 0);
    painter.setBrush(background.isValid() ? QBrush(background) : QBrush(Qt::NoBrush));
    painter.setPen(borderWidth > 0 ? QPen(borderColor, borderWidth) : QPen(Qt::NoPen));
    const double inset = borderWidth / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), radius, radius);
}

QColor LQPrimaryBackgroundView::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CC1;
}

void LQPrimaryBackgroundView::viewDidChangeStyle() {
    setBackgroundColor(prefersBackgroundColor());
}

QColor LQSecondaryBackgroundView::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CC2;
}
