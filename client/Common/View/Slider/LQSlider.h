#pragma once

#include "Style/LQStyledView.h"

// The slider of volumes and strengths. A press anywhere takes the knob there.
class LQSlider : public QWidget, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue)
    Q_PROPERTY(double minValue READ minValue WRITE setMinValue)
    Q_PROPERTY(double maxValue READ maxValue WRITE setMaxValue)
public:
    explicit LQSlider(QWidget* parent = nullptr);

    double value() const { return current; }
    // Kept between the two ends, 0 and 1 unless set. Emits nothing.
    void setValue(double value);
    double minValue() const { return minimum; }
    double maxValue() const { return maximum; }
    void setMinValue(double value);
    void setMaxValue(double value);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    void viewDidChangeStyle() override { update(); }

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
    void keyPressEvent(QKeyEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    double fraction() const;
    void moveTo(double fraction);

    double minimum = 0;
    double maximum = 1;
    double current = 0;
    double grip = 0; // where in the knob the drag holds it, from its centre
};
