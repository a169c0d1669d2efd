#pragma once

#include "SliderGeometry.h"
#include "Widgets/Style/LQStyledView.h"

// What the sliders have in common: a value between two ends, the keyboard, and
// their role for assistive tools.
class SliderBase : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    double value() const { return current_; }
    // Kept between the two ends, 0 and 1 unless set. Not announced to the owner.
    virtual void setValue(double value);
    double minValue() const { return minimum_; }
    double maxValue() const { return maximum_; }
    void setMinValue(double value);
    void setMaxValue(double value);

    // One whole change by the user, from its begin to its end.
    void moveByUser(double fraction);

    void viewDidChangeStyle() override { update(); }

protected:
    explicit SliderBase(QWidget* parent);

    double fraction() const { return lqFraction(current_, minimum_, maximum_); }
    double valueAt(double fraction) const;
    // The user's value, while it is still moving and once it stands.
    virtual void moveTo(double fraction) = 0;
    virtual void userDidRelease() = 0;
    // Knob and fill have to follow.
    virtual void valueDidChange() {}

    void keyPressEvent(QKeyEvent* event) override;

private:
    double minimum_ = 0;
    double maximum_ = 1;
    double current_ = 0;
};
