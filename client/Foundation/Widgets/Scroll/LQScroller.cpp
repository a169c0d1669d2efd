/*
 * Turns wheel events of a scroll area into moves of its vertical scroll bar, gliding or at once.
 * That bar is hidden but still holds range and position, which the overlay follows. wheel() works
 * out the target and hands it to scrollTo(), which stops a running glide first so that the two do
 * not compete.
 */
#include "LQScroller.h"
#include "OverlayScrollBar.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QScrollBar>
#include <QWheelEvent>
#include <cmath>

namespace {
// With three lines a notch this moves about two rows, as browsers do.
constexpr int lineHeight = 24;
// Qt counts in eighths of a degree, and a usual wheel step has 15 degrees.
constexpr int notch = 120;
} // namespace

LQScroller::LQScroller(QAbstractScrollArea* area)
    : QObject(area), area_(area), bar_(area->verticalScrollBar()), overlay_(new OverlayScrollBar(bar_, area)),
      glide_(bar_, "value") {
    area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    bar_->setSingleStep(lineHeight);
    connect(bar_, &QScrollBar::rangeChanged, this, &LQScroller::showBarWhenNeeded);
    showBarWhenNeeded();
    glide_.setDuration(160);
    glide_.setEasingCurve(QEasingCurve::OutCubic);
    area->installEventFilter(this);
    area->viewport()->installEventFilter(this);
}

void LQScroller::setShowsVerticalScroller(bool value) {
    shows_ = value;
    showBarWhenNeeded();
}

void LQScroller::showBarWhenNeeded() {
    overlay_->setVisible(shows_ && bar_->maximum() > bar_->minimum());
}

void LQScroller::scrollTo(int value, bool animated) {
    glide_.stop();
    if (!animated) {
        bar_->setValue(value);
        return;
    }
    glide_.setStartValue(bar_->value());
    // Clamped because wheel() reads the end back as the start of its next step.
    glide_.setEndValue(std::clamp(value, bar_->minimum(), bar_->maximum()));
    glide_.start();
}

bool LQScroller::eventFilter(QObject* watched, QEvent* event) {
    // On the bar it reaches the area itself, which would leave it alone.
    if (event->type() == QEvent::Wheel)
        return wheel(*static_cast<QWheelEvent*>(event));
    if (event->type() == QEvent::Resize && watched == area_) {
        overlay_->setGeometry(area_->width() - OverlayScrollBar::thickness, 0, OverlayScrollBar::thickness,
                              area_->height());
        overlay_->raise();
    }
    return false;
}

bool LQScroller::wheel(const QWheelEvent& event) {
    const int angle = event.angleDelta().y();
    const bool sideways = std::abs(event.angleDelta().x()) > std::abs(angle);
    // Counts from where a glide will end, so quick notches add up: with three lines each, two from
    // 0 lead to 72 and then 144.
    const int from = isGliding() ? glide_.endValue().toInt() : bar_->value();
    // At an end the area around this one may scroll on.
    if (sideways || angle == 0 || (event.modifiers() & Qt::ControlModifier) ||
        from == (angle > 0 ? bar_->minimum() : bar_->maximum()))
        return false;

    const double distance = -double(angle) / notch * QApplication::wheelScrollLines() * lineHeight;
    if (angle % notch == 0) {
        scrollTo(from + qRound(distance), true);
    } else {
        // X11 gives touchpads no dependable pixel distance, only fine angles.
        remainder_ += distance;
        // Keeps the fraction for the next event. At three lines, angles of -1 add 0.6 each: the
        // first moves nothing, the second makes 1.2, moves 1 and leaves 0.2.
        const double whole = std::trunc(remainder_);
        remainder_ -= whole;
        scrollTo(bar_->value() + int(whole), false);
    }
    return true;
}
