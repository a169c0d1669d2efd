#pragma once

#include "SliderGeometry.h"

#include <QWidget>
#include <functional>

// The player's slider: a thin track whose fill fades in towards a knob, which
// is any view the owner gives. A click on the track jumps there; a drag of the
// knob moves it. Make the bar as high as the knob: what sticks out is cut off.
//
// The callbacks run for the user's changes only. Commit the value in
// didEndTouch, which also ends a click and a key.
class LQSliderBar : public QWidget {
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue)
    Q_PROPERTY(double minValue READ minValue WRITE setMinValue)
    Q_PROPERTY(double maxValue READ maxValue WRITE setMaxValue)
public:
    explicit LQSliderBar(QWidget* parent = nullptr);

    double value() const { return current; }
    // Kept between the two ends, 0 and 1 unless set.
    void setValue(double value);
    double prevValue() const { return previous; }
    double minValue() const { return minimum; }
    double maxValue() const { return maximum; }
    void setMinValue(double value);
    void setMaxValue(double value);

    QWidget* indicatorView() const { return indicator; }
    // The bar owns it and leaves its size alone.
    void setIndicatorView(QWidget* view);
    // 3: the knob stays inside the bar; 2: half of it may pass the right end; else all of it.
    void setIndicatorStickPosition(int position);

    // An invalid colour brings the default back: orange, and none for the whole track.
    void setLeftTrackColor(const QColor& color);
    void setWholeTrackBgColor(const QColor& color);

    void setDidBeginTouch(std::function<void()> block) { beginTouch = std::move(block); }
    void setDidMoveTouch(std::function<void()> block) { moveTouch = std::move(block); }
    void setDidEndTouch(std::function<void()> block) { endTouch = std::move(block); }

    // While the user drags. Leave the value alone meanwhile.
    bool isHighlighted() const { return highlighted; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    enum class Press { None, Track, Knob };

    SliderTrack track() const;
    double fraction() const { return lqFraction(current, minimum, maximum); }
    void setFraction(double fraction);
    void placeIndicator();

    double previous = 0;
    double current = 0;
    double minimum = 0;
    double maximum = 1;
    QWidget* indicator = nullptr;
    int stickPosition = 3;
    QColor fillColor;
    QColor trackColor;
    std::function<void()> beginTouch;
    std::function<void()> moveTouch;
    std::function<void()> endTouch;

    Press press = Press::None;
    QPointF pressedAt;
    double lastX = 0;
    double grip = 0; // where in the knob the drag holds it
    bool highlighted = false;
};
