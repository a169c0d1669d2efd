#include "LQFocusRing.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

void LQDrawFocusRing(QPainter& painter, const QWidget* widget, QRectF rect, double cornerRadius) {
    if (!widget->hasFocus())
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    // On a ground in the accent colour only the inner line is seen.
    painter.setPen(LQStyle::currentStyle()->CC1);
    painter.drawRoundedRect(rect.adjusted(2.5, 2.5, -2.5, -2.5), cornerRadius, cornerRadius);
    painter.setPen(QPen(LQStyle::currentStyle()->CA0, 2));
    painter.drawRoundedRect(rect.adjusted(1, 1, -1, -1), cornerRadius, cornerRadius);
    painter.restore();
}
