#include "LQTextBox.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>

LQTextBox::LQTextBox(QWidget* parent) : QWidget(parent) {
    const auto style = LQStyle::currentStyle();
    colors = {style->CB0, style->isNight ? style->CB4 : style->CW0, style->isNight ? style->CL2 : style->CB2,
              style->CA0};
}

void LQTextBox::setTextColor(const QColor& color) {
    markCustomized("textColor");
    colors.text = color;
    colorText();
}

void LQTextBox::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    colors.background = color;
    update();
}

void LQTextBox::setBorderColor(const QColor& color) {
    markCustomized("borderColor");
    colors.border = color;
    update();
}

void LQTextBox::setTintColor(const QColor& color) {
    markCustomized("tintColor");
    colors.tint = color;
    colorText();
}

void LQTextBox::setBorderWidth(double width) {
    borderWidth = width;
    update();
}

void LQTextBox::setCornerRadius(double radius) {
    cornerRadius = radius;
    update();
}

void LQTextBox::post(const QString& notification) {
    update(); // the ring comes and goes with the keyboard
    platform::NotificationCenter::defaultCenter().post(notification, this);
}

void LQTextBox::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(borderWidth > 0 ? QPen(colors.border, borderWidth) : QPen(Qt::NoPen));
    painter.setBrush(colors.background);
    const double inset = borderWidth / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), cornerRadius,
                            cornerRadius);
    LQDrawFocusRing(painter, this, rect(), cornerRadius);
}
