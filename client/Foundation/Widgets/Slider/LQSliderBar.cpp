/*
 * Turns clicks, drags and keys into a value and keeps a knob widget, supplied from outside, at the
 * matching place. A press only notes whether it hit the knob or the track; the first sideways move
 * of a held knob begins the drag, and the release ends it or counts as a click. A changed value
 * reaches placeIndicator() through valueDidChange(), and track() gives painting, placing and
 * dragging the same geometry.
 */
#include "LQSliderBar.h"

#include "Widgets/Base/LQFocusRing.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr double trackHeight = 0.5;
constexpr double fillHeight = 2;
constexpr double fadeEnd = 0.6; // of the way; from there the fill has its full colour

// An unset callback is passed over; calling an empty std::function would throw.
void call(const std::function<void()>& block) {
    // A copy, since the block may put another in its place.
    if (const auto copy = block)
        copy();
}
} // namespace

// Around the knob, and above it: through a dark knob it would hardly be seen.
class LQSliderBar::Ring : public QWidget {
public:
    explicit Ring(QWidget* bar) : QWidget(bar) { setAttribute(Qt::WA_TransparentForMouseEvents); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        LQDrawFocusRing(painter, parentWidget(), rect(), height() / 2.0);
    }
};

LQSliderBar::LQSliderBar(QWidget* parent) : SliderBase(parent), ring_(new Ring(this)) {}

// Each step of a drag comes through here too, so during a drag prevValue() is the step before, not
// the value at the press.
void LQSliderBar::setValue(double value) {
    previous_ = this->value();
    SliderBase::setValue(value);
}

// Clicks and keys arrive here by moveByUser(), so they run didEndTouch without didBeginTouch or
// didMoveTouch.
void LQSliderBar::userDidRelease() {
    call(endTouch_);
}

void LQSliderBar::setIndicatorView(QWidget* view) {
    // A new view replaces and deletes the old one. Null keeps the old one, and passing the same
    // view again just places it anew, for instance after it was resized.
    if (view && view != indicator_)
        delete std::exchange(indicator_, view);
    if (!indicator_)
        return;
    indicator_->setParent(this);
    // The bar itself follows the press, wherever in the knob it lands.
    indicator_->setAttribute(Qt::WA_TransparentForMouseEvents);
    // setParent() hides a widget, and the newest child lies on top: hence show(), and raise() for
    // the ring.
    indicator_->show();
    ring_->raise();
    updateGeometry();
    placeIndicator();
}

void LQSliderBar::setIndicatorStickPosition(int position) {
    stickPosition_ = position;
    placeIndicator();
    update();
}

void LQSliderBar::setLeftTrackColor(const QColor& color) {
    fillColor_ = color;
    update();
}

void LQSliderBar::setWholeTrackBgColor(const QColor& color) {
    trackColor_ = color;
    update();
}

QSize LQSliderBar::minimumSizeHint() const {
    return {60, indicator_ ? std::max(16, indicator_->height()) : 16};
}

QSize LQSliderBar::sizeHint() const {
    return {240, minimumSizeHint().height()};
}

// Built anew at each call, so it fits the present sizes. With a bar of 240 and a knob of 20 the
// travel is 220 at position 3, 230 at 2 and 240 otherwise.
SliderTrack LQSliderBar::track() const {
    return {double(width()), double(indicator_ ? indicator_->width() : 0), stickPosition_};
}

void LQSliderBar::placeIndicator() {
    if (indicator_)
        indicator_->move(qRound(track().knobLeft(fraction())), (height() - indicator_->height()) / 2);
    ring_->setGeometry(indicator_ ? indicator_->geometry() : rect());
}

void LQSliderBar::resizeEvent(QResizeEvent*) {
    placeIndicator();
}

void LQSliderBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const double middle = height() / 2.0;
    // An invalid QColor still reports full alpha, so the alpha alone wouldn't tell that no colour
    // is set.
    if (trackColor_.alpha() > 0 && trackColor_.isValid()) {
        painter.setBrush(trackColor_);
        painter.drawRoundedRect(QRectF(0, middle - trackHeight / 2, width(), trackHeight), trackHeight / 2,
                                trackHeight / 2);
    }
    const QColor color = fillColor_.isValid() ? fillColor_ : QColor(255, 149, 0);
    QColor clear = color;
    clear.setAlpha(0);
    // The fade spans the knob's whole travel, not the fill. With a travel of 220 the full colour
    // starts at 132; at 0.3 the fill ends at 66, with half the alpha.
    QLinearGradient fade(0, 0, track().travel(), 0);
    fade.setColorAt(0, clear);
    fade.setColorAt(fadeEnd, color);
    painter.fillRect(QRectF(0, middle - fillHeight / 2, track().knobLeft(fraction()), fillHeight), fade);
}

void LQSliderBar::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    pressedAt_ = event->position();
    lastX_ = pressedAt_.x();
    press_ = indicator_ && indicator_->geometry().contains(pressedAt_.toPoint()) ? Press::Knob : Press::Track;
}

void LQSliderBar::mouseMoveEvent(QMouseEvent* event) {
    const double x = event->position().x();
    // Up and down alone is no move.
    if (press_ != Press::Knob || x == lastX_)
        return;
    lastX_ = x;
    if (!highlighted_) {
        highlighted_ = true;
        // Measured from the press, not from this first move, and before the value changes. With
        // the knob's left edge at 110 of 220 and a press at 115 the grip is 5, so a move to 137
        // gives 132 / 220 = 0.6.
        grip_ = pressedAt_.x() - track().knobLeft(fraction());
        call(beginTouch_);
    }
    moveTo(track().fractionAt(x - grip_));
    call(moveTouch_);
}

void LQSliderBar::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    const Press ended = std::exchange(press_, Press::None);
    const QPointF at = event->position();
    // didEndTouch still sees isHighlighted() as true. A press on the knob without a sideways move
    // ends with no callback; one on the track counts only if let go inside the bar and near where
    // it began.
    if (highlighted_) {
        call(endTouch_);
        highlighted_ = false;
    } else if (ended == Press::Track && rect().contains(at.toPoint()) &&
               (at - pressedAt_).manhattanLength() < QApplication::startDragDistance()) {
        moveByUser(at.x() / std::max(1, width()));
    }
}

void LQSliderBar::changeEvent(QEvent* event) {
    SliderBase::changeEvent(event);
    // Disabled, it doesn't hear that the button is let go.
    if (event->type() == QEvent::EnabledChange && !isEnabled()) {
        // The drag ends without didEndTouch, and the value stays where the last move left it.
        press_ = Press::None;
        highlighted_ = false;
    }
}
