/*
 * Shows the current song with a large cover, linked artist and album names and the lyric, over a
 * blurred copy of the cover. A change of song or of style first updates texts, visibility or fonts
 * and then runs the layout by hand, since all positions are worked out in the resize handler from
 * what the labels hold. The layout gives the words a minimum width and lets the cover shrink, then
 * vanish, to keep it. Escape and the fold button send the same command to the shell.
 */
#include "LQImmersivePlayerVC.h"

#include "Lyrics/View/LQImmersiveLyricVC.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/PlayBar/LQPlayerView.h"
#include "PlayerViews/Song/BlurredCover.h"
#include "PlayerViews/Song/CoverOnDisk.h"
#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Href/LQHref.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindowControlView.h"
#include "platform/NotificationCenter.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int leastCoverSide = 160, coverSide = 400;
constexpr int leastTextWidth = 200;
constexpr int foldBottom = 10 + 44;

void fold() {
    LQShell::sharedInstance().exec(u"lqcommand://player/show"_s);
}

} // namespace

// The background is made first of the children, so it lies beneath all the others.
LQImmersivePlayerVC::LQImmersivePlayerVC(QWidget* parent)
    : LQView(parent), LQTrackedPage(this), backgroundImage_(new BlurredCover(this)),
      cover_(new CoverOnDisk(coverSide, 0.4, this)), foldBtn_(new LQToolbarButton(this)),
      songNameLabel_(new LQPrimaryLabel(this)), artistTitleLabel_(new LQPrimaryLabel(u"歌手："_s, this)),
      artistNameLabel_(new LQTertiaryLinkLabel(this)),
      albumTitleLabel_(new LQPrimaryLabel(u"专辑："_s, this)), albumNameLabel_(new LQTertiaryLinkLabel(this)),
      lyricVC_(new LQImmersiveLyricVC(this)), windowControlView_(new LQWindowControlView(this)) {
    setFocusPolicy(Qt::ClickFocus);
    foldBtn_->setHoverIcon(u"player-fillmode-hide"_s);
    foldBtn_->setAccessibleName(u"收起播放页"_s);
    connect(foldBtn_, &LQButton::clicked, this, fold);
    connect(cover_, &CoverOnDisk::coverChanged, backgroundImage_, &BlurredCover::setImage);
    // These two handlers only tell the statistics which control was used. Where the links lead is
    // set with each song in playItemChanged.
    connect(artistNameLabel_, &LQLinkLabel::clicked, this,
            [] { LQStatistics::markNextPageShowFromControl(u"subtitle.artistname"_s); });
    connect(albumNameLabel_, &LQLinkLabel::clicked, this,
            [] { LQStatistics::markNextPageShowFromControl(u"subtitle.albumname"_s); });
    platform::NotificationCenter::defaultCenter().addObserver(this, LQPlayItemChangedNotification,
                                                              [this](const auto&) { playItemChanged(); });
    playItemChanged();
}

void LQImmersivePlayerVC::playItemChanged() {
    const LQSimpleSongVM song(LQPlayerService::sharedInstance().currentSong());
    songNameLabel_->setText(song.songName);
    artistNameLabel_->setText(song.artistName);
    albumNameLabel_->setText(song.albumName);
    LQHref::set(artistNameLabel_, song.artistHref());
    LQHref::set(albumNameLabel_, song.albumHref());
    // An album with a name but no id is still shown, only not as something to click.
    albumNameLabel_->setEnabled(song.albumId != 0);
    for (QWidget* const label : std::initializer_list<QWidget*>{artistTitleLabel_, artistNameLabel_})
        label->setVisible(!song.artistName.isEmpty());
    for (QWidget* const label : std::initializer_list<QWidget*>{albumTitleLabel_, albumNameLabel_})
        label->setVisible(!song.albumName.isEmpty());
    // Texts and visibility decide the widths, and no resize comes by itself when they change. The
    // handler must therefore never read its event, which is null here.
    resizeEvent(nullptr);
}

void LQImmersivePlayerVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    QColor veil = style->CC1;
    // The alpha goes on a copy, so the style's own colour stays as it is.
    veil.setAlphaF(style->isNight ? 0.75f : 0.6f);
    backgroundImage_->setVeil(veil);
    QFont title = style->FB30;
    title.setWeight(QFont::Medium);
    songNameLabel_->setFont(title);
    for (QWidget* const label : std::initializer_list<QWidget*>{artistTitleLabel_, artistNameLabel_,
                                                                albumTitleLabel_, albumNameLabel_})
        label->setFont(style->F16);
    // New fonts change the size hints that the layout measures.
    resizeEvent(nullptr);
}

void LQImmersivePlayerVC::resizeEvent(QResizeEvent*) {
    backgroundImage_->setGeometry(rect());
    windowControlView_->setGeometry(16, 10, 56, 16);
    // The block sits 20 above the middle but never reaches under the fold button: a height of 900
    // gives 450 - 20 - 200 = 230, a height of 400 would give -20 and gets 54.
    int top = std::max(height() / 2 - 20 - coverSide / 2, foldBottom);
    const int bottom = std::min(top + coverSide, height() - LQPlayerView::barHeight);
    // In a small window the cover makes room for the words.
    const int right = width() - 39;
    // The smallest of full size, height at hand and width left beside the words. A width of 700
    // makes right 661 and allows 661 - 200 - 72 - 73 = 316, after which the text starts at 461 and
    // has exactly its 200.
    const int side = std::min({coverSide, bottom - top, right - leastTextWidth - 72 - 73});
    // Below a width of 544 less than 160 is left and the cover goes. The lines below ask isHidden,
    // not isVisible, because the latter is also false while the page itself is not shown.
    cover_->setVisible(side >= leastCoverSide);
    cover_->setGeometry(72, (top + bottom - side) / 2, side + CoverOnDisk::crescent, side);
    const int left = cover_->isHidden() ? 39 : 72 + side + 73;
    const int wide = right - left;
    // The button is centred 39 before the text beside a cover, or on the page without one.
    foldBtn_->setGeometry((cover_->isHidden() ? width() / 2 : left - 39) - 120, 10, 240, 44);

    songNameLabel_->setGeometry(left, top, wide, 50);
    top += 50 + 5;
    int x = left;
    // Gives a label its natural width, at most what is allowed and never less than zero, and moves
    // x on by the width it really got.
    const auto place = [&](QWidget* label, int most) {
        label->setGeometry(x, top, std::min(label->sizeHint().width(), std::max(most, 0)), 30);
        x += label->width();
    };
    // The name's share is taken after its title has moved x: with 600 left it gets at most 300
    // beside an album, and up to 600 without one.
    if (!artistNameLabel_->isHidden()) {
        place(artistTitleLabel_, right - x);
        // A long name leaves the album its part.
        place(artistNameLabel_, (right - x) * (albumNameLabel_->isHidden() ? 2 : 1) / 2);
        x += 32;
    }
    // With x at the right edge both album labels get a width of zero. A title of 48 needs at least
    // 96 left to be shown.
    if (right - x < 2 * albumTitleLabel_->sizeHint().width()) // alone it says nothing
        x = right;
    place(albumTitleLabel_, right - x);
    place(albumNameLabel_, right - x);
    top += 30 + 35;
    // The lyric starts 120 below the song name and stops 5 above the block's end, so a full block
    // of 400 leaves it 275.
    lyricVC_->setGeometry(left, top, wide, bottom - 5 - top);
}

void LQImmersivePlayerVC::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    // Escape arrives here only while this view or a child has the focus.
    setFocus();
}

void LQImmersivePlayerVC::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        fold();
    else
        LQView::keyPressEvent(event);
}
