/*
 * Draws a knob for a QScrollBar and moves that bar when dragged; the position is kept in the bar
 * alone. Its value changes call flash(), which fades the knob in and starts a timer, whose end
 * runs the same fade backward. Hovering or holding the knob keeps flash() from starting the timer.
 */
#include "OverlayScrollBar.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

using namespace std::chrono_literals;

OverlayScrollBar::OverlayScrollBar(QScrollBar* model, QWidget* parent) : QWidget(parent), model_(model) {
    setCursor(Qt::ArrowCursor);
    fade_.setDuration(200);
    fade_.setStartValue(0.0);
    fade_.setEndValue(1.0);
    connect(&fade_, &QVariantAnimation::valueChanged, this, [this] { update(); });
    rest_.setSingleShot(true);
    rest_.setInterval(900ms);
    connect(&rest_, &QTimer::timeout, this, [this] {
        fade_.setDirection(QAbstractAnimation::Backward);
        fade_.start();
    });
    connect(model, &QScrollBar::valueChanged, this, &OverlayScrollBar::flash);
}

void OverlayScrollBar::flash() {
    // A knob already shown or fading in is left alone, as a new start would make it flicker.
    if (fade_.direction() == QAbstractAnimation::Backward || fade_.currentValue().toDouble() == 0) {
        fade_.setDirection(QAbstractAnimation::Forward);
        if (fade_.state() != QAbstractAnimation::Running)
            fade_.start();
    }
    if (grip_ < 0 && !underMouse())
        rest_.start();
    update();
}

QRectF OverlayScrollBar::knob() const {
    const double whole = model_->maximum() - model_->minimum() + model_->pageStep();
    const double length = height() - 4;
    // With a height of 404, a page of 400 and a range of 1200, the knob is 400 * 400 / 1600 = 100
    // long; at value 600 its top is 152. The inner min() keeps the bounds in order when the bar is
    // shorter than 28.
    const double size = std::clamp(length * model_->pageStep() / whole, std::min(28.0, length), length);
    const double travelled =
        double(model_->value() - model_->minimum()) / std::max(1, model_->maximum() - model_->minimum());
    const double thin = underMouse() || grip_ >= 0 ? 8 : 5;
    return {width() - thin - 2, 2 + (length - size) * travelled, thin, size};
}

// The reverse of knob(): a top of 152 gives 150 / 300 * 1200 = 600. A knob that fills the bar has
// no travel to divide by.
void OverlayScrollBar::scrollKnobTo(double top) {
    const double travel = height() - 4 - knob().height();
    if (travel > 0)
        model_->setValue(model_->minimum() +
                         qRound((top - 2) / travel * (model_->maximum() - model_->minimum())));
}

void OverlayScrollBar::paintEvent(QPaintEvent*) {
    const double shown = fade_.currentValue().toDouble();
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
    // Ends a countdown already running, which would fade the knob under the pointer.
    rest_.stop();
}

void OverlayScrollBar::leaveEvent(QEvent*) {
    // A drag may leave the bar; the countdown then waits for the release.
    if (grip_ < 0)
        rest_.start();
    update();
}

void OverlayScrollBar::mousePressEvent(QMouseEvent* event) {
    const QRectF bar = knob();
    const double y = event->position().y();
    // Held where it was pressed, the knob does not jump; a press beside it brings its middle to
    // the pointer.
    grip_ = y >= bar.top() && y < bar.bottom() ? y - bar.top() : bar.height() / 2;
    scrollKnobTo(y - grip_);
}

void OverlayScrollBar::mouseMoveEvent(QMouseEvent* event) {
    if (grip_ >= 0)
        scrollKnobTo(event->position().y() - grip_);
}

void OverlayScrollBar::mouseReleaseEvent(QMouseEvent*) {
    grip_ = -1;
    if (!underMouse())
        rest_.start();
}
