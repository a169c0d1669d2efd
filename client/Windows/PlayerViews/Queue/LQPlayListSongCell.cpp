/*
 * Shows one song of the queue and offers what can be done with it. bindData() stores the song
 * first, because the colours, the favourite state and the menu are all taken from it, then styles
 * and places the children. The highlight swaps the length for the buttons, and the more button and
 * a context click open the same menu. The favourite state isn't kept here but asked of the collect
 * service whenever it is shown.
 */
#include "LQPlayListSongCell.h"

#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/Song/ClockText.h"
#include "PlayerViews/Song/SongCover.h"
#include "PlayerViews/Song/SongMenu.h"
#include "PlayingMarker.h"
#include "Shell/LQShell.h"
#include "SongLists/LQFavoriteButton.h"
#include "SongLists/LQSongCollectService.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Href/LQHref.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QContextMenuEvent>

using namespace Qt::StringLiterals;

namespace {

// Fetched anew at each use and not kept, since another list may become the active one.
LQAudioPlaylist& activeItems() {
    return *LQPlaylistManager::sharedInstance().activeList()->audioPlaylist();
}

void closePanel() {
    LQShell::sharedInstance().exec(u"lqcommand://player/playlist"_s);
}

} // namespace

LQPlayListSongCell::LQPlayListSongCell(QWidget* parent)
    : LQTableViewCell(parent), highlight_(new LQView), songCoverImageView_(new SongCover(this)),
      marker_(new PlayingMarker(songCoverImageView_)), songNameLabel_(new LQLabel(this)),
      artistNameLabel_(new LQLinkLabel(this)), songDurationLabel_(new LQLabel(this)),
      favoriteBtn_(new LQFavoriteButton(this)), moreBtn_(new LQToolbarButton(u"player_more_normal"_s, this)) {
    setHighlightedBackgroundView(highlight_);
    songCoverImageView_->setAnimated(false);
    songCoverImageView_->setCornerLevel(1);
    songCoverImageView_->setImageSize({44, 44});
    artistNameLabel_->setUnderlinesWhenHover(false);
    songDurationLabel_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    moreBtn_->setAccessibleName(u"更多"_s);
    moreBtn_->setToolTip(u"更多"_s);
    for (QWidget* const button : std::initializer_list<QWidget*>{favoriteBtn_, moreBtn_})
        button->hide();
    connect(moreBtn_, &LQButton::clicked, this,
            [this] { showMenu(moreBtn_->mapToGlobal(QPoint(0, moreBtn_->height()))); });
    connect(favoriteBtn_, &LQButton::clicked, this,
            [this] { LQSongCollectService::globalService().toggleFavorite(song_.identifier(), false); });
    connect(artistNameLabel_, &LQLinkLabel::clicked, this,
            [this] { LQStatistics::markNextPageShowFromControl(u"item_%1.artistname"_s.arg(row_)); });
    // The notification's content is ignored: each cell asks the service about its own song. This
    // is also how the heart learns what came of a click, as the click's handler doesn't set it.
    platform::NotificationCenter::defaultCenter().addObserver(this, LQFavoriteSongDidChangeNotification,
                                                              [this](const auto&) { showFavorite(); });
}

void LQPlayListSongCell::bindData(const LQSimpleSongVM& song, int row, qint64 item) {
    song_ = song;
    row_ = row;
    item_ = item;
    songCoverImageView_->showCover(song.coverImage);
    songNameLabel_->setText(song.songName);
    artistNameLabel_->setText(song.artistName);
    // Set at each bind, so that a reused cell doesn't keep the former artist's link.
    LQHref::set(artistNameLabel_, song.artistHref());
    songDurationLabel_->setText(clockText(song.duration));
    setAccessibleName(song.artistName.isEmpty() ? song.songName : song.songName + u" - "_s + song.artistName);
    marker_->setVisible(song.isPlaying && !song.isRemoved);
    viewDidChangeStyle();
    layoutSubviews();
}

void LQPlayListSongCell::showFavorite() {
    favoriteBtn_->setFavorite(LQSongCollectService::globalService().isFavorite(song_.identifier()));
}

void LQPlayListSongCell::setHighlighted(bool value) {
    // Asks only on the step from plain to highlighted, so repeated calls with true don't send
    // further requests. Local songs have no heart to show and are left out.
    if (value && !isHighlighted() && !song_.isLocal) // news come as a change of the favourites
        LQSongCollectService::globalService().getFavoriteForSong(song_.identifier(), [](bool) {});
    LQTableViewCell::setHighlighted(value);
    favoriteBtn_->setVisible(value && !song_.isLocal);
    moreBtn_->setVisible(value);
    songDurationLabel_->setVisible(!value);
}

void LQPlayListSongCell::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    // A removed song counts as gone only when it is local; otherwise it keeps its usual or playing
    // colour. Gone comes before playing in the choice below.
    const bool isGone = song_.isRemoved && song_.isLocal, isPlaying = song_.isPlaying && !isGone;
    const auto color = [&](const QColor& usual) {
        return isGone ? style->CB2 : isPlaying ? style->CA0 : usual;
    };
    songNameLabel_->setFont(style->FSB14);
    songNameLabel_->setTextColor(color(style->CB0));
    artistNameLabel_->setFont(style->F12);
    artistNameLabel_->setTextColor(color(style->CB1));
    artistNameLabel_->setHoverTextColor(style->CA0);
    songDurationLabel_->setFont(style->F12);
    songDurationLabel_->setTextColor(color(style->CB1));
    moreBtn_->setRestingColor(color(restingColor));
    favoriteBtn_->setRestingColor(color(restingColor));
    highlight_->setBackgroundColor(style->CL2);
    // The stripes go by the visible row and not by the queue's index, so they alternate even where
    // items of the queue have no row.
    setBackgroundColor(row_ % 2 == 0 ? style->CC4 : QColor());
    // bindData() relies on this call too: it gives a reused cell the favourite state of its new
    // song.
    showFavorite();
}

void LQPlayListSongCell::layoutSubviews() {
    LQTableViewCell::layoutSubviews();
    const int middle = height() / 2;
    const int right = width() - 16;
    songCoverImageView_->setGeometry(16, middle - 20, 40, 40);
    // The marker is a child of the cover, so it takes the cover's rect(), which begins at 0, and
    // not its geometry().
    marker_->setGeometry(songCoverImageView_->rect());
    moreBtn_->setGeometry(right - 24, middle - 12, 24, 24);
    favoriteBtn_->setGeometry(right - 53, middle - 12, 24, 24);
    // The length lies under both buttons, which is why setHighlighted() never shows them together:
    // in a width of 360 the buttons span 291 to 315 and 320 to 344, the length 289 to 344.
    songDurationLabel_->setGeometry(right - 55, middle - 10, 55, 20);
    const int textWidth = right - 55 - 8 - 64;
    songNameLabel_->setGeometry(64, 15, textWidth, 20);
    // No wider than its text, so that the empty space after a short name isn't part of the link.
    artistNameLabel_->setGeometry(64, 38, std::min(artistNameLabel_->sizeHint().width(), textWidth), 18);
}

void LQPlayListSongCell::contextMenuEvent(QContextMenuEvent* event) {
    showMenu(event->globalPos());
}

void LQPlayListSongCell::showMenu(const QPoint& globalPosition) {
    // withIndex() holds the play item itself and looks up its index at the click: an item that has
    // moved from 5 to 3 is acted on at 3, and one that has left the queue is passed over. `act` is
    // a plain function pointer, so the lambdas handed to it can't capture anything.
    SongMenu menu(song_);
    // The queue may change while the menu is open.
    const auto withIndex = [item = activeItems().items().value(item_)](void (*act)(qint64)) {
        return [item, act] {
            const qint64 index = activeItems().indexOfPlayItem(item);
            if (index != LQAudioPlaylist::notFound)
                act(index);
        };
    };
    menu.add(u"播放"_s, u"playlist_play"_s,
             withIndex([](qint64 index) { LQPlayerService::sharedInstance().play(index); }));
    menu.addSimilarSongs(closePanel);
    menu.addDownload();
    menu.add(u"从列表中删除"_s, u"playlist_remove"_s, withIndex([](qint64 index) {
                 LQPlaylistManager::sharedInstance().activeList()->removePlayItemWithIndex(index);
             }));
    menu.addToSongList();
    menu.addComments(closePanel);
    menu.addShare();
    menu.exec(globalPosition);
}
