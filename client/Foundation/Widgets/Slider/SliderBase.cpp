/*
 * Holds a value between two ends and lets keys and assistive tools change it. Both of these go
 * through moveByUser(), which has the subclass set the value by moveTo() and then finish by
 * userDidRelease(). setValue() is where the value is clamped, and it tells the subclass, the
 * screen and the assistive tools of a change.
 */
#include "SliderBase.h"

#include <QAccessibleWidget>
#include <QKeyEvent>

namespace {

class SliderAccessible : public QAccessibleWidget, public QAccessibleValueInterface {
public:
    explicit SliderAccessible(SliderBase* slider)
        : QAccessibleWidget(slider, QAccessible::Slider), slider_(slider) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::ValueInterface ? static_cast<QAccessibleValueInterface*>(this)
                                                   : QAccessibleWidget::interface_cast(type);
    }
    QVariant currentValue() const override { return slider_->value(); }
    void setCurrentValue(const QVariant& value) override {
        // The tool speaks in the slider's own units: 50 between 0 and 200 becomes the fraction
        // 0.25.
        slider_->moveByUser(lqFraction(value.toDouble(), slider_->minValue(), slider_->maxValue()));
    }
    QVariant maximumValue() const override { return slider_->maxValue(); }
    QVariant minimumValue() const override { return slider_->minValue(); }
    QVariant minimumStepSize() const override { return (slider_->maxValue() - slider_->minValue()) / 100; }

private:
    SliderBase* slider_;
};

// Null for other objects lets Qt go on looking for an interface elsewhere.
QAccessibleInterface* makeAccessible(const QString&, QObject* object) {
    auto* const slider = qobject_cast<SliderBase*>(object);
    return slider ? new SliderAccessible(slider) : nullptr;
}

} // namespace

SliderBase::SliderBase(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::TabFocus);
    QAccessible::installFactory(makeAccessible); // once; Qt passes over repetitions
}

void SliderBase::setValue(double value) {
    // Not std::clamp, which is undefined while the ends are crossed. Setting 10 and then 20 on a
    // slider from 0 to 1 passes through that: the value is 1 at first, then 10.
    const double kept = std::min(std::max(value, minimum_), maximum_);
    if (std::exchange(current_, kept) == kept)
        return;
    valueDidChange();
    update();
    if (QAccessible::isActive()) {
        QAccessibleValueChangeEvent change(this, kept);
        QAccessible::updateAccessibility(&change);
    }
}

void SliderBase::setMinValue(double value) {
    minimum_ = value;
    setValue(current_);
    // The value may be unchanged and setValue() return early, yet the knob must move: 5 lies at
    // 0.5 between 0 and 10, but at 0.25 between 0 and 20.
    valueDidChange();
    update();
}

void SliderBase::setMaxValue(double value) {
    maximum_ = value;
    setValue(current_);
    valueDidChange();
    update();
}

double SliderBase::valueAt(double fraction) const {
    return minimum_ + (maximum_ - minimum_) * std::clamp(fraction, 0.0, 1.0);
}

void SliderBase::moveByUser(double fraction) {
    moveTo(fraction);
    userDidRelease();
}

void SliderBase::keyPressEvent(QKeyEvent* event) {
    if (const auto moved = lqFractionAfterKey(event->key(), fraction()))
        moveByUser(*moved);
    else
        QWidget::keyPressEvent(event);
}
