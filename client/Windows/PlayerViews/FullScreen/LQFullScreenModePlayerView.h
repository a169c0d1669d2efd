#pragma once

#include <QWidget>

class LQFavoriteButton;
class LQIconButton;
class LQLabel;

// The panel in the middle of the screen: song, lyric, cover, and the controls
// along its bottom. Of one size, but smaller on a screen that has no room for it.
class LQFullScreenModePlayerView : public QWidget {
    Q_OBJECT
public:
    explicit LQFullScreenModePlayerView(QWidget* parent);

signals:
    void coverChanged(const QImage& cover); // null: the song has none

private:
    LQIconButton* addButton();
    void playItemChanged();
    void updateDownloadStatus();

    LQLabel* songNameLabel_;
    LQLabel* artistNameLabel_;
    LQIconButton* downloadBtn_;
    LQFavoriteButton* favoriteBtn_;
};
