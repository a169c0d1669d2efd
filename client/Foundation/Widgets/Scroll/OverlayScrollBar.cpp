#include "OverlayScrollBar.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

using namespace std::chrono_literals;

OverlayScrollBar::OverlayScrollBar(QScrollBar* model, QWidget* parent) : QWidget(parent), model(model) {
    setCursor(Qt::ArrowCursor);
    fade.setDuration(200);
    fade.setStartValue(0.0);
    fade.setEndValue(1.0);
    connect(&fade, &QVariantAnimation::valueChanged, this, [this] { update(); });
    rest.setSingleShot(true);
    rest.setInterval(900ms);
    connect(&rest, &QTimer::timeout, this, [this] {
        fade.setDirection(QAbstractAnimation::Backward);
        fade.start();
    });
    connect(model, &QScrollBar::valueChanged, this, &OverlayScrollBar::flash);
}

void OverlayScrollBar::flash() {
    if (fade.direction() == QAbstractAnimation::Backward || fade.currentValue().toDouble() == 0) {
        fade.setDirection(QAbstractAnimation::Forward);
        if (fade.state() != QAbstractAnimation::Running)
            fade.start();
    }
    if (grip < 0 && !underMouse())
        rest.start();
    update();
}

QRectF OverlayScrollBar::knob() const {
    const double whole = model->maximum() - model->minimum() + model->pageStep();
    const double length = height() - 4;
    const double size = std::clamp(length * model->pageStep() / whole, std::min(28.0, length), length);
    const double travelled =
        double(model->value() - model->minimum()) / std::max(1, model->maximum() - model->minimum());
    const double thin = underMouse() || grip >= 0 ? 8 : 5;
    return {width() - thin - 2, 2 + (length - size) * travelled, thin, size};
}

void OverlayScrollBar::scrollKnobTo(double top) {
    const double travel = height() - 4 - knob().height();
    if (travel > 0)
        model->setValue(model->minimum() +
                        qRound((top - 2) / travel * (model->maximum() - model->minimum())));
}

void OverlayScrollBar::paintEvent(QPaintEvent*) {
    const double shown = fade.currentValue().toDouble();
    if (shown <= 0)
        return;
    // A middle grey stands out on the light and on the dark style alike.
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(128, 128, 128, qRound(170 * shown)));
    const QRectF bar = knob();
    painter.drawRoundedRect(bar, bar.width() / 2, bar.width() / 2);
}

void OverlayScrollBar::enterEvent(QEnterEvent*) {
    flash();
    rest.stop();
}

void OverlayScrollBar::leaveEvent(QEvent*) {
    if (grip < 0)
        rest.start();
    update();
}

void OverlayScrollBar::mousePressEvent(QMouseEvent* event) {
    const QRectF bar = knob();
    const double y = event->position().y();
    grip = y >= bar.top() && y < bar.bottom() ? y - bar.top() : bar.height() / 2;
    scrollKnobTo(y - grip);
}

void OverlayScrollBar::mouseMoveEvent(QMouseEvent* event) {
    if (grip >= 0)
        scrollKnobTo(event->position().y() - grip);
}

void OverlayScrollBar::mouseReleaseEvent(QMouseEvent*) {
    grip = -1;
    if (!underMouse())
        rest.start();
}
