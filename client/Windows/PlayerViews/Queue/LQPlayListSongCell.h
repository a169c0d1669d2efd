#pragma once

#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "Widgets/Section/LQTableViewCell.h"

class LQFavoriteButton;
class LQLinkLabel;
class LQToolbarButton;
class PlayingMarker;
class SongCover;

// A song of the play queue. Under the pointer a heart and a menu take the place
// of its length.
class LQPlayListSongCell : public LQTableViewCell {
    Q_OBJECT
public:
    static inline const QString identifier = QStringLiteral("play-list-cell");
    static inline const QColor restingColor{0x7B878F}; // of the queue's buttons

    explicit LQPlayListSongCell(QWidget* parent = nullptr);

    // `row` counts the rows, `item` the queue's, where there may be some that no row shows.
    void bindData(const LQSimpleSongVM& song, int row, qint64 item);

    void setHighlighted(bool value) override;
    void viewDidChangeStyle() override;

protected:
    void layoutSubviews() override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void showFavorite();
    void showMenu(const QPoint& globalPosition);

    LQSimpleSongVM song_;
    int row_ = 0;
    qint64 item_ = 0;
    LQView* highlight_;
    SongCover* songCoverImageView_;
    PlayingMarker* marker_;
    LQLabel* songNameLabel_;
    LQLinkLabel* artistNameLabel_;
    LQLabel* songDurationLabel_;
    LQFavoriteButton* favoriteBtn_;
    LQToolbarButton* moreBtn_;
};
