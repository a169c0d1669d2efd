#pragma once

#include "SliderBase.h"

#include <functional>

// The player's slider: a thin track whose fill fades in towards a knob, which
// is any view the owner gives. A click on the track jumps there; a drag of the
// knob moves it. Make the bar as high as the knob: what sticks out is cut off.
//
// The callbacks run for the user's changes only. Commit the value in
// didEndTouch, which also ends a click and a key.
class LQSliderBar : public SliderBase {
    Q_OBJECT
public:
    explicit LQSliderBar(QWidget* parent = nullptr);

    void setValue(double value) override;
    // The value before the last setValue().
    double prevValue() const { return previous_; }

    QWidget* indicatorView() const { return indicator_; }
    // The bar owns it and leaves its size alone.
    void setIndicatorView(QWidget* view);
    // 3: the knob stays inside the bar; 2: half of it may pass the right end; else all of it.
    void setIndicatorStickPosition(int position);

    // An invalid colour brings the default back: orange, and none for the whole track.
    void setLeftTrackColor(const QColor& color);
    void setWholeTrackBgColor(const QColor& color);

    void setDidBeginTouch(std::function<void()> block) { beginTouch_ = std::move(block); }
    void setDidMoveTouch(std::function<void()> block) { moveTouch_ = std::move(block); }
    void setDidEndTouch(std::function<void()> block) { endTouch_ = std::move(block); }

    // While the user drags. Leave the value alone meanwhile.
    bool isHighlighted() const { return highlighted_; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void changeEvent(QEvent* event) override;
    void moveTo(double fraction) override { setValue(valueAt(fraction)); }
    void userDidRelease() override;
    void valueDidChange() override { placeIndicator(); }

private:
    enum class Press { None, Track, Knob };

    SliderTrack track() const;
    void placeIndicator();
    class Ring;

    double previous_ = 0;
    QWidget* indicator_ = nullptr;
    Ring* ring_;
    int stickPosition_ = 3;
    QColor fillColor_;
    QColor trackColor_;
    std::function<void()> beginTouch_;
    std::function<void()> moveTouch_;
    std::function<void()> endTouch_;

    Press press_ = Press::None;
    QPointF pressedAt_;
    double lastX_ = 0;
    double grip_ = 0; // where in the knob the drag holds it
    bool highlighted_ = false;
};
