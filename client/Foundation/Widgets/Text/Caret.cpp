#include "Caret.h"

#include <QApplication>
#include <QPainter>
#include <QWidget>

Caret::Caret(QWidget* canvas) : QObject(canvas), canvas(canvas) {}

void Caret::setColor(const QColor& value) {
    color = value;
    canvas->update();
}

void Caret::show() {
    shown = true;
    if (const int period = QApplication::cursorFlashTime(); period > 0)
        blink.start(period / 2, this);
    canvas->update();
}

void Caret::hide() {
    blink.stop();
    shown = false;
    canvas->update();
}

void Caret::timerEvent(QTimerEvent*) {
    shown = !shown;
    canvas->update();
}

void Caret::paint(const QRect& place) const {
    if (!shown)
        return;
    // The rectangle serves updates: as high as the line, and with its centre one
    // pixel before the next letter.
    const double height = std::min(place.height(), 16);
    QPainter(canvas).fillRect(
        QRectF(place.center().x() + 0.5, place.center().y() - height / 2 + 0.5, 1.5, height), color);
}
