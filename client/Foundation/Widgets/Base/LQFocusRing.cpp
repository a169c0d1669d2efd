#include "LQFocusRing.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

void LQDrawFocusRing(QPainter& painter, const QWidget* widget, QRectF rect, double cornerRadius) {
    if (!widget->hasFocus())
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(LQStyle::currentStyle()->CLK1, 2));
    painter.drawRoundedRect(rect.adjusted(1, 1, -1, -1), cornerRadius, cornerRadius);
    painter.restore();
}
