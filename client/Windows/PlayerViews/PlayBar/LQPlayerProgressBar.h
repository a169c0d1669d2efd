#pragma once

#include <QWidget>

class LQLabel;
class LQProgressBar;

// A thinner form of the position: a line that moves by itself, with the time at
// its end to drag. For views with little room.
class LQPlayerProgressBar : public QWidget {
    Q_OBJECT
public:
    explicit LQPlayerProgressBar(QWidget* parent = nullptr);

    void update(double progress, double duration); // 0 to 1; seconds
    using QWidget::update;
    double progress() const;

    QSize sizeHint() const override { return {240, 20}; }

protected:
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void placeIndicator(double left);
    void showProgress();

    LQProgressBar* progressBar_;
    LQLabel* indicatorView_;
    bool mouseInDrag_ = false;
};
