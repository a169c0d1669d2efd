#include "LQTextBox.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>

LQTextBox::LQTextBox(QWidget* parent) : QWidget(parent) {
    const auto style = LQStyle::currentStyle();
    colors_ = {style->CB0, style->isNight ? style->CB4 : style->CW0, style->isNight ? style->CL2 : style->CB2,
               style->CA0};
}

void LQTextBox::setTextColor(const QColor& color) {
    markCustomized("textColor");
    colors_.text = color;
    colorText();
}

void LQTextBox::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    colors_.background = color;
    update();
}

void LQTextBox::setBorderColor(const QColor& color) {
    markCustomized("borderColor");
    colors_.border = color;
    update();
}

void LQTextBox::setTintColor(const QColor& color) {
    markCustomized("tintColor");
    colors_.tint = color;
    colorText();
}

void LQTextBox::setBorderWidth(double width) {
    borderWidth_ = width;
    update();
}

void LQTextBox::setCornerRadius(double radius) {
    cornerRadius_ = radius;
    update();
}

void LQTextBox::post(const QString& notification) {
    update(); // the ring comes and goes with the keyboard
    platform::NotificationCenter::defaultCenter().post(notification, this);
}

void LQTextBox::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(borderWidth_ > 0 ? QPen(colors_.border, borderWidth_) : QPen(Qt::NoPen));
    painter.setBrush(colors_.background);
    const double inset = borderWidth_ / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), cornerRadius_,
                            cornerRadius_);
    LQDrawFocusRing(painter, this, rect(), cornerRadius_);
}
