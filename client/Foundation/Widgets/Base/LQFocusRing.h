#pragma once

#include <QWidget>

class QPainter;

// Shows where the keyboard is. Nothing when the widget has no focus; `rect` and
// `cornerRadius` are those of the shape that is framed.
void LQDrawFocusRing(QPainter& painter, const QWidget* widget, QRectF rect, double cornerRadius);
