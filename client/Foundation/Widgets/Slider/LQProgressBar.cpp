#include "LQProgressBar.h"

#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>
#include <QTimerEvent>

using platform::NotificationCenter;

LQProgressBar::LQProgressBar(int tailPadding, const QColor& startColor, const QColor& endColor,
                             QWidget* parent)
    : QWidget(parent), tailPadding(tailPadding), startColor(startColor), endColor(endColor) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize LQProgressBar::sizeHint() const {
    return {200, 3};
}

void LQProgressBar::update(double progress, double duration) {
    seconds = duration;
    update(progress);
}

void LQProgressBar::update(double progress) {
    sinceTick.start();
    moveTo(seconds > 0 ? progress : 0);
}

void LQProgressBar::moveTo(double progress) {
    const double kept = std::clamp(progress, 0.0, 1.0);
    if (kept == shown)
        return;
    shown = kept;
    update();
    emit progressChanged(shown);
}

void LQProgressBar::start() {
    startedOnce = true;
    NotificationCenter::defaultCenter().post(LQProgressBarDidStartProgressAnimation, this);
    if (!tick.isActive()) {
        sinceTick.start();
        tick.start(100, this);
    }
    update();
}

void LQProgressBar::pause() {
    NotificationCenter::defaultCenter().post(LQProgressBarDidPauseProgressAnimation, this);
    tick.stop();
}

void LQProgressBar::timerEvent(QTimerEvent* event) {
    if (event->timerId() != tick.timerId())
        return QWidget::timerEvent(event);
    // Time and not ticks: a busy moment leaves no lag behind.
    const double passed = double(sinceTick.nsecsElapsed()) / 1e9;
    sinceTick.start();
    if (seconds > 0)
        moveTo(shown + passed / seconds);
}

void LQProgressBar::setBackgroundColor(const QColor& color) {
    background = color;
    update();
}

void LQProgressBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (background.isValid()) {
        painter.fillRect(rect(), background);
    } else if (startedOnce) {
        const auto style = LQStyle::currentStyle();
        painter.fillRect(rect(), style->isNight ? style->CL2 : QColor(255, 255, 255, 128));
    }
    const QRectF fill(0, 0, std::max(0, width() - tailPadding) * shown, height());
    QLinearGradient gradient(fill.topLeft(), fill.topRight());
    gradient.setColorAt(0, startColor);
    gradient.setColorAt(1, endColor.isValid() ? endColor : startColor);
    painter.fillRect(fill, gradient);
}
