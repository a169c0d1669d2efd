#pragma once

#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "Widgets/Base/LQView.h"

#include <QVariantAnimation>

class CoverButton;
class LQFavoriteButton;
class LQIconButton;
class LQLinkLabel;
class LQPlayerSliderBar;
class LQPlayerToneQualityController;
class LQPopover;
class LQSlider;
class LQToolbarButton;
class QualityButton;
class SongChangeNotice;
class SongCover;

// The play bar, along the main window's bottom: what plays, and all that can be
// done with it. Its top ten points are see-through: only the progress slider
// reaches into them.
class LQPlayerView : public LQView {
    Q_OBJECT
public:
    static constexpr int barHeight = 82;
    static constexpr int overlap = 10;

    explicit LQPlayerView(QWidget* parent = nullptr);
    ~LQPlayerView() override;

    // 0: only the controls, over a panel that brings its own ground.
    void setBarAlpha(double alpha);
    // Whether the cover's button closes the immersive player, or opens it.
    void setPresented(bool presented);

    void viewDidChangeStyle() override;

signals:
    void mainWindowRequested(); // from the desktop's message about the song

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void playItemChanged();
    void showArtistColor();
    void showPlayListButton();
    void showQuality();
    void playListOrDislike();
    void changeQuality();
    void changeEqualizer();
    void showMoreAction();

    LQSimpleSongVM currentSong_;
    SongCover* songCoverImageView_;
    CoverButton* coverButton_;
    LQLinkLabel* songNameLabel_;
    LQLinkLabel* artistNameLabel_;
    QualityButton* toneBtn_;
    LQFavoriteButton* favoriteBtn_;
    LQToolbarButton* moreBtn_;
    LQToolbarButton* previousBtn_;
    LQIconButton* playBtn_;
    LQToolbarButton* nextBtn_;
    LQToolbarButton* soundBtn_;
    LQSlider* slider_;
    LQToolbarButton* cycleModeBtn_;
    LQToolbarButton* equalizerBtn_;
    LQToolbarButton* lyricsBtn_;
    LQToolbarButton* playListBtn_;
    LQPlayerSliderBar* playerSliderBar_;
    LQPlayerToneQualityController* toneQualityController_;
    std::unique_ptr<LQPopover> equalizer_; // made at its first use
    SongChangeNotice* notice_;
    QVariantAnimation ground_; // its value: how much of the bar's own ground is seen
};
