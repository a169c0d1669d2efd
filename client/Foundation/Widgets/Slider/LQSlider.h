#pragma once

#include "SliderBase.h"

// The slider of volumes and strengths. A press anywhere takes the knob there.
class LQSlider : public SliderBase {
    Q_OBJECT
public:
    explicit LQSlider(QWidget* parent = nullptr);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

signals:
    // The user moved it; many times within a drag.
    void valueChanged(double value);
    // The user let go.
    void released();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void changeEvent(QEvent* event) override;

    void moveTo(double fraction) override;
    void userDidRelease() override { emit released(); }

private:
    double grip_ = 0; // where in the knob the drag holds it, from its centre
};
