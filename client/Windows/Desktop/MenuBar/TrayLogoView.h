#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QBasicTimer>
#include <QImage>

class LQSight;

// The application's logo, filled from below as far as the song has been played,
// with small waves while it plays.
class TrayLogoView : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    static constexpr int side = 20;

    explicit TrayLogoView(QWidget* parent = nullptr);

    void setPlaying(bool playing);
    void setProgress(double progress); // 0 to 1
    // In points from the lower edge; the lowest and the highest are not quite at the edges.
    static double fillHeight(double progress) { return (side - 6) * progress + 4; }

    // As it is shown now.
    QImage picture() const;
    // The same for a ground of any colour.
    QImage icon() const;

    void viewDidChangeStyle() override { update(); }

signals:
    void clicked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void updateWave();
    QImage filled(QImage logo) const;

    LQSight* const sight_;
    QBasicTimer wave_;
    bool isPlaying_ = false;
    double progress_ = 0;
    int phase_ = 0; // radians
};
