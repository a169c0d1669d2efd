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
constexpr int notch = 120;
} // namespace

LQScroller::LQScroller(QAbstractScrollArea* area)
    : QObject(area), area(area), bar(area->verticalScrollBar()), overlay(new OverlayScrollBar(bar, area)),
      glide(bar, "value") {
    area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    bar->setSingleStep(lineHeight);
    connect(bar, &QScrollBar::rangeChanged, this, &LQScroller::showBarWhenNeeded);
    showBarWhenNeeded();
    glide.setDuration(160);
    glide.setEasingCurve(QEasingCurve::OutCubic);
    area->installEventFilter(this);
    area->viewport()->installEventFilter(this);
}

void LQScroller::setShowsVerticalScroller(bool value) {
    shows = value;
    showBarWhenNeeded();
}

void LQScroller::showBarWhenNeeded() {
    overlay->setVisible(shows && bar->maximum() > bar->minimum());
}

void LQScroller::scrollTo(int value, bool animated) {
    glide.stop();
    if (!animated) {
        bar->setValue(value);
        return;
    }
    glide.setStartValue(bar->value());
    glide.setEndValue(std::clamp(value, bar->minimum(), bar->maximum()));
    glide.start();
}

bool LQScroller::eventFilter(QObject* watched, QEvent* event) {
    // On the bar it reaches the area itself, which would leave it alone.
    if (event->type() == QEvent::Wheel)
        return wheel(*static_cast<QWheelEvent*>(event));
    if (event->type() == QEvent::Resize && watched == area) {
        overlay->setGeometry(area->width() - OverlayScrollBar::thickness, 0, OverlayScrollBar::thickness,
                             area->height());
        overlay->raise();
    }
    return false;
}

bool LQScroller::wheel(const QWheelEvent& event) {
    const int angle = event.angleDelta().y();
    const bool sideways = std::abs(event.angleDelta().x()) > std::abs(angle);
    const int from = isGliding() ? glide.endValue().toInt() : bar->value();
    // At an end the area around this one may scroll on.
    if (sideways || angle == 0 || (event.modifiers() & Qt::ControlModifier) ||
        from == (angle > 0 ? bar->minimum() : bar->maximum()))
        return false;

    const double distance = -double(angle) / notch * QApplication::wheelScrollLines() * lineHeight;
    if (angle % notch == 0) {
        scrollTo(from + qRound(distance), true);
    } else {
        // X11 gives touchpads no dependable pixel distance, only fine angles.
        remainder += distance;
        const double whole = std::trunc(remainder);
        remainder -= whole;
        scrollTo(bar->value() + int(whole), false);
    }
    return true;
}
