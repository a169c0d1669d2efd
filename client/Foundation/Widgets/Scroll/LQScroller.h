#pragma once

#include <QPropertyAnimation>
#include <QWidget>

class QAbstractScrollArea;
class QScrollBar;
class QWheelEvent;
class OverlayScrollBar;

// Gives any scroll area the client's way of scrolling: a wheel's notches glide,
// a touchpad moves the content directly, and the bar lies over the content,
// shown only while it is of use. Owned by the area.
class LQScroller : public QObject {
    Q_OBJECT
public:
    explicit LQScroller(QAbstractScrollArea* area);

    void setShowsVerticalScroller(bool value);
    bool showsVerticalScroller() const { return shows_; }

    void scrollTo(int value, bool animated);
    bool isGliding() const { return glide_.state() == QAbstractAnimation::Running; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void showBarWhenNeeded();
    bool wheel(const QWheelEvent& event);

    QAbstractScrollArea* area_;
    QScrollBar* bar_;
    OverlayScrollBar* overlay_;
    QPropertyAnimation glide_;
    double remainder_ = 0; // what a touchpad moved by less than a pixel
    bool shows_ = true;
};
