#pragma once

#include <QBasicTimer>
#include <QWidget>

class LQSight;

// Bars that dance over the cover of the playing song, and stand still in a pause.
class PlayingMarker : public QWidget {
    Q_OBJECT
public:
    explicit PlayingMarker(QWidget* parent);

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void updateTimer();

    LQSight* sight_;
    QBasicTimer timer_;
    int step_ = 0;
};
