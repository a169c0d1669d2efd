#include "LQSliderBar.h"

#include "Widgets/Base/LQFocusRing.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr double trackHeight = 0.5;
constexpr double fillHeight = 2;
constexpr double fadeEnd = 0.6; // of the way; from there the fill has its full colour

void call(const std::function<void()>& block) {
    // A copy, since the block may put another in its place.
    if (const auto copy = block)
        copy();
}
} // namespace

LQSliderBar::LQSliderBar(QWidget* parent) : SliderBase(parent) {}

void LQSliderBar::setValue(double value) {
    previous = this->value();
    SliderBase::setValue(value);
}

void LQSliderBar::userDidRelease() {
    call(endTouch);
}

void LQSliderBar::setIndicatorView(QWidget* view) {
    if (view && view != indicator)
        delete std::exchange(indicator, view);
    if (!indicator)
        return;
    indicator->setParent(this);
    // The bar itself follows the press, wherever in the knob it lands.
    indicator->setAttribute(Qt::WA_TransparentForMouseEvents);
    indicator->show();
    updateGeometry();
    placeIndicator();
}

void LQSliderBar::setIndicatorStickPosition(int position) {
    stickPosition = position;
    placeIndicator();
    update();
}

void LQSliderBar::setLeftTrackColor(const QColor& color) {
    fillColor = color;
    update();
}

void LQSliderBar::setWholeTrackBgColor(const QColor& color) {
    trackColor = color;
    update();
}

QSize LQSliderBar::minimumSizeHint() const {
    return {60, indicator ? std::max(16, indicator->height()) : 16};
}

QSize LQSliderBar::sizeHint() const {
    return {240, minimumSizeHint().height()};
}

SliderTrack LQSliderBar::track() const {
    return {double(width()), double(indicator ? indicator->width() : 0), stickPosition};
}

void LQSliderBar::placeIndicator() {
    if (indicator)
        indicator->move(qRound(track().knobLeft(fraction())), (height() - indicator->height()) / 2);
}

void LQSliderBar::resizeEvent(QResizeEvent*) {
    placeIndicator();
}

void LQSliderBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const double middle = height() / 2.0;
    if (trackColor.alpha() > 0 && trackColor.isValid()) {
        painter.setBrush(trackColor);
        painter.drawRoundedRect(QRectF(0, middle - trackHeight / 2, width(), trackHeight), trackHeight / 2,
                                trackHeight / 2);
    }
    const QColor color = fillColor.isValid() ? fillColor : QColor(255, 149, 0);
    QColor clear = color;
    clear.setAlpha(0);
    QLinearGradient fade(0, 0, track().travel(), 0);
    fade.setColorAt(0, clear);
    fade.setColorAt(fadeEnd, color);
    painter.fillRect(QRectF(0, middle - fillHeight / 2, track().knobLeft(fraction()), fillHeight), fade);
    LQDrawFocusRing(painter, this, rect(), height() / 2.0);
}

void LQSliderBar::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    pressedAt = event->position();
    lastX = pressedAt.x();
    press = indicator && indicator->geometry().contains(pressedAt.toPoint()) ? Press::Knob : Press::Track;
}

void LQSliderBar::mouseMoveEvent(QMouseEvent* event) {
    const double x = event->position().x();
    // Up and down alone is no move.
    if (press != Press::Knob || x == lastX)
        return;
    lastX = x;
    if (!highlighted) {
        highlighted = true;
        grip = pressedAt.x() - track().knobLeft(fraction());
        call(beginTouch);
    }
    moveTo(track().fractionAt(x - grip));
    call(moveTouch);
}

void LQSliderBar::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    const Press ended = std::exchange(press, Press::None);
    const QPointF at = event->position();
    if (highlighted) {
        call(endTouch);
        highlighted = false;
    } else if (ended == Press::Track && rect().contains(at.toPoint()) &&
               (at - pressedAt).manhattanLength() < QApplication::startDragDistance()) {
        moveByUser(at.x() / std::max(1, width()));
    }
}
