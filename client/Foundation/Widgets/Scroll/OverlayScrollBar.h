#pragma once

#include <QTimer>
#include <QVariantAnimation>
#include <QWidget>

class QScrollBar;

// A thin bar over the content's right edge. It shows itself when the content
// appears or moves or the pointer comes near, and fades away after.
class OverlayScrollBar : public QWidget {
    Q_OBJECT
public:
    static constexpr int thickness = 12;

    OverlayScrollBar(QScrollBar* model, QWidget* parent);

    void flash();

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent*) override { flash(); }
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    QRectF knob() const;
    void scrollKnobTo(double top);

    QScrollBar* model_;
    QVariantAnimation fade_;
    QTimer rest_;
    double grip_ = -1; // where the knob is held, from its top; below 0 while it is not
};
