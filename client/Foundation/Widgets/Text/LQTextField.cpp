#include "LQTextField.h"

#include "EditMenu.h"
#include "Widgets/Base/LQFocusRing.h"

#include <QContextMenuEvent>
#include <QPainter>

LQTextField::LQTextField(QWidget* parent) : QLineEdit(parent) {
    QPalette colors = palette();
    colors.setColor(QPalette::Text, Qt::black);
    setPalette(colors);
}

void LQTextField::setBgColor(const QColor& color) {
    bgColor_ = color;
    setFrame(!color.isValid());
    setTextMargins(color.isValid() ? QMargins(6, 0, 6, 0) : QMargins());
    QPalette colors = palette();
    colors.setColor(QPalette::Base,
                    color.isValid() ? QColor(Qt::transparent) : QPalette().color(QPalette::Base));
    setPalette(colors);
}

void LQTextField::setCornerRadius(double radius) {
    cornerRadius_ = radius;
    update();
}

void LQTextField::contextMenuEvent(QContextMenuEvent* event) {
    EditMenu::exec(*this, event->globalPos());
}

void LQTextField::paintEvent(QPaintEvent* event) {
    if (bgColor_.isValid()) {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(bgColor_);
        painter.drawRoundedRect(rect(), cornerRadius_, cornerRadius_);
    }
    QLineEdit::paintEvent(event);
    if (bgColor_.isValid()) {
        QPainter painter(this);
        LQDrawFocusRing(painter, this, rect(), cornerRadius_);
    }
}
