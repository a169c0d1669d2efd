#pragma once

#include "Widgets/Base/LQView.h"

class LQImageView;
class LQLabel;
class LQSlider;
class LQSliderBar;
class LQToolbarButton;

// What plays, along the window's bottom. Its top ten points are see-through:
// only the progress slider's knob reaches into them.
class PlayBar : public LQView {
    Q_OBJECT
public:
    static constexpr int barHeight = 82;
    static constexpr int overlap = 10;

    struct Song {
        QString title, artist, cover; // a cover's address, or a local picture
        bool operator==(const Song&) const = default;
    };

    explicit PlayBar(QWidget* parent = nullptr);

    // Nothing: the bar rests.
    void showSong(const std::optional<Song>& song);
    void showPlaying(bool playing);
    void showProgress(double position, double duration); // seconds
    void showVolume(double volume);                      // 0 to 1
    // 0: only the controls, over a panel that brings its own ground.
    void setBarAlpha(double alpha);

    void viewDidChangeStyle() override;

signals:
    void playOrPause();
    void playPrevious();
    void playNext();
    void seek(double ratio); // 0 to 1
    void volumeChanged(double volume);
    void coverTapped();
    void playListTapped();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    LQToolbarButton* addButton(const QString& icon, const QString& name, void (PlayBar::*signal)());
    void showVolumeIcon();

    LQImageView* cover_;
    LQLabel* title_;
    LQLabel* artist_;
    LQLabel* time_;
    LQSliderBar* progress_;
    LQToolbarButton* previous_;
    LQToolbarButton* play_;
    LQToolbarButton* next_;
    LQToolbarButton* mute_;
    LQSlider* volume_;
    LQToolbarButton* playList_;
    double volumeBeforeMute_ = 0.5;
    double alpha_ = 1;
};
