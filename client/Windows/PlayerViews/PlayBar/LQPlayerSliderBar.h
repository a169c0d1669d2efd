#pragma once

#include "Widgets/Slider/LQSliderBar.h"

#include <QBasicTimer>

class LQSight;

// Where the song is, with the time in a bubble that rides along. Moves only
// while it can be seen and the song plays.
class LQPlayerSliderBar : public LQSliderBar {
    Q_OBJECT
public:
    explicit LQPlayerSliderBar(QWidget* parent = nullptr);

    // Once: from then on it shows the player's song, and takes the song where the user wants it.
    void bindMainPlayer();

    void setValue(double value) override;
    void setTotalDuration(double seconds);

    // Whole seconds that have passed: "2:02 / 4:05", and closer together from ten minutes on.
    static QString timeText(double elapsed, double total);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    class Bubble;

    void playerItemChanged();
    void showProgress();
    void updateTimer();
    void updateTime();

    Bubble* bubble_;
    LQSight* sight_;
    double totalDuration_ = 0; // seconds
    QString shownSong_;
    QBasicTimer playerTimer_;
    bool isBound_ = false;
};
