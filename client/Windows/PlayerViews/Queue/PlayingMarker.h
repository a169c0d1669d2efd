#pragma once

#include <QBasicTimer>
#include <QWidget>

// Bars that dance over the cover of the playing song, and stand still in a pause.
class PlayingMarker : public QWidget {
    Q_OBJECT
public:
    explicit PlayingMarker(QWidget* parent);

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void updateTimer();

    QBasicTimer timer_;
    int step_ = 0;
};
