#include "Caret.h"

#include <QApplication>
#include <QPainter>
#include <QWidget>

Caret::Caret(QWidget* canvas) : QObject(canvas), canvas_(canvas) {}

void Caret::setColor(const QColor& value) {
    color_ = value;
    canvas_->update();
}

void Caret::show() {
    shown_ = true;
    if (const int period = QApplication::cursorFlashTime(); period > 0)
        blink_.start(period / 2, this);
    canvas_->update();
}

void Caret::hide() {
    blink_.stop();
    shown_ = false;
    canvas_->update();
}

void Caret::timerEvent(QTimerEvent*) {
    shown_ = !shown_;
    canvas_->update();
}

void Caret::paint(const QRect& place) const {
    if (!shown_)
        return;
    // The rectangle serves updates: as high as the line, and with its centre one
    // pixel before the next letter.
    const double height = std::min(place.height(), 16);
    QPainter(canvas_).fillRect(
        QRectF(place.center().x() + 0.5, place.center().y() - height / 2 + 0.5, 1.5, height), color_);
}
