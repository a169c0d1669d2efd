/*
 * Draws a progress bar that advances by itself between the positions it is given. Every change of
 * position runs through moveTo(), whether it comes from update() or from the timer. sinceTick_
 * measures the time not yet added to the position, so it restarts whenever a position is set or
 * time is added.
 */
#include "LQProgressBar.h"

#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>
#include <QTimerEvent>

using platform::NotificationCenter;

LQProgressBar::LQProgressBar(int tailPadding, const QColor& startColor, const QColor& endColor,
                             QWidget* parent)
    : QWidget(parent), tailPadding_(tailPadding), startColor_(startColor), endColor_(endColor) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize LQProgressBar::sizeHint() const {
    return {200, 3};
}

void LQProgressBar::update(double progress, double duration) {
    seconds_ = duration;
    update(progress);
}

void LQProgressBar::update(double progress) {
    // Time that passed before this position was given must not be added to it at the next tick.
    sinceTick_.start();
    moveTo(seconds_ > 0 ? progress : 0);
}

void LQProgressBar::moveTo(double progress) {
    const double kept = std::clamp(progress, 0.0, 1.0);
    // Unchanged values neither repaint nor emit, so a bar that has reached 1 stays quiet even
    // while the timer runs.
    if (kept == shown_)
        return;
    shown_ = kept;
    update();
    emit progressChanged(shown_);
}

void LQProgressBar::start() {
    startedOnce_ = true;
    NotificationCenter::defaultCenter().post(LQProgressBarDidStartProgressAnimation, this);
    if (!tick_.isActive()) {
        // Restarted so that the time spent paused is not counted. If the bar is already running,
        // its clock is left alone and no time is lost.
        sinceTick_.start();
        tick_.start(100, this);
    }
    update();
}

void LQProgressBar::pause() {
    NotificationCenter::defaultCenter().post(LQProgressBarDidPauseProgressAnimation, this);
    tick_.stop();
}

void LQProgressBar::timerEvent(QTimerEvent* event) {
    if (event->timerId() != tick_.timerId())
        return QWidget::timerEvent(event);
    // Time and not ticks: a busy moment leaves no lag behind.
    const double passed = double(sinceTick_.nsecsElapsed()) / 1e9;
    sinceTick_.start();
    // With a duration of 200 seconds, a tenth of a second adds 0.0005. A duration of 0 would
    // divide by zero.
    if (seconds_ > 0)
        moveTo(shown_ + passed / seconds_);
}

void LQProgressBar::setBackgroundColor(const QColor& color) {
    background_ = color;
    update();
}

void LQProgressBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (background_.isValid()) {
        painter.fillRect(rect(), background_);
    } else if (startedOnce_) {
        const auto style = LQStyle::currentStyle();
        painter.fillRect(rect(), style->isNight ? style->CL2 : QColor(255, 255, 255, 128));
    }
    // At a width of 210 with a tail of 10, half the progress fills 100 pixels. The gradient spans
    // just this part, so the end colour is always at its tip.
    const QRectF fill(0, 0, std::max(0, width() - tailPadding_) * shown_, height());
    QLinearGradient gradient(fill.topLeft(), fill.topRight());
    gradient.setColorAt(0, startColor_);
    gradient.setColorAt(1, endColor_.isValid() ? endColor_ : startColor_);
    painter.fillRect(fill, gradient);
}
