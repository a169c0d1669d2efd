/*
 * Lays out the full-screen panel once, in the constructor, from sizes meant for 932 by 570 points
 * that one common factor shrinks on small screens. The buttons and the slider are bound to the
 * player there and need no further care. After that only two notifications change the view: a new
 * song rewrites the texts and button states, and a download change redraws the download icon. A
 * new cover is passed on as a signal for the owner to use.
 */
#include "LQFullScreenModePlayerView.h"

#include "Downloads/LQSongDownloadManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Lyrics/View/LQFullScreenLyricVC.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/PlayBar/LQPlayerSliderBar.h"
#include "PlayerViews/PlayerButtons.h"
#include "PlayerViews/Song/CoverOnDisk.h"
#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "Shell/LQShell.h"
#include "SongLists/LQFavoriteButton.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QScreen>

using namespace Qt::StringLiterals;

namespace {

const QString source = u"fullscreen"_s;
constexpr QSize panel(932, 570);
constexpr int coverSide = 432;
constexpr int gap = 32;
// Comes to 540, so the largest control, 60 high, ends exactly at the panel's bottom edge of 570.
constexpr int controlsMiddle = panel.height() - 10 - 20; // from the top
constexpr int leastMargin = 16;

qint64 currentSongId() {
    return LQSimpleSongVM(LQPlayerService::sharedInstance().currentSong()).identifier();
}

} // namespace

LQFullScreenModePlayerView::LQFullScreenModePlayerView(QWidget* parent)
    : QWidget(parent), songNameLabel_(new LQLabel(this)), artistNameLabel_(new LQLabel(this)),
      downloadBtn_(addButton()), favoriteBtn_(new LQFavoriteButton(this)) {
    downloadBtn_->setAccessibleName(u"下载"_s);
    downloadBtn_->setToolTip(u"下载"_s);
    const QSizeF room = screen()->size() - QSize(2 * leastMargin, 2 * leastMargin);
    // The tighter direction decides, and 1.0 keeps the panel from growing. A screen of 800 by 600
    // leaves 768 by 568, the ratios are about 0.82 and 0.996, and everything shrinks to 0.82. The
    // room is a QSizeF so that these divisions keep their fractions.
    const double scale = std::min({1.0, room.width() / panel.width(), room.height() / panel.height()});
    const auto scaled = [scale](int points) { return qRound(points * scale); };
    resize(panel * scale);
    auto* const cover = new CoverOnDisk(scaled(coverSide), 0.7, this);
    cover->setAlwaysDark();
    // Has to come before the texts and the lyric are placed: their widths are taken from the
    // cover's x.
    cover->move(width() - cover->width(), 0);
    connect(cover, &CoverOnDisk::coverChanged, this, &LQFullScreenModePlayerView::coverChanged);

    QFont title = LQStyle::fontWithSize(scaled(30));
    title.setWeight(QFont::Medium);
    songNameLabel_->setFont(title);
    artistNameLabel_->setFont(LQStyle::fontWithSize(scaled(16)));
    for (LQLabel* const label : {songNameLabel_, artistNameLabel_})
        label->setTextColor(Qt::white);
    const int textWidth = cover->x() - 24;
    songNameLabel_->setGeometry(0, 0, textWidth, scaled(50));
    artistNameLabel_->setGeometry(0, scaled(50), textWidth, scaled(30));
    auto* const lyric = new LQFullScreenLyricVC(this);
    // At full scale the lyric runs from 115 down to 427, which is 5 short of the cover's side.
    lyric->setGeometry(0, scaled(115), cover->x() - scaled(120), scaled(coverSide - 5 - 115));

    auto* const previous = addButton();
    auto* const play = addButton();
    auto* const next = addButton();
    play->setIconHeight(36);
    play->setBackgroundColor(QColor(255, 255, 255, 40));
    favoriteBtn_->setIconHeight(23); // it fills its picture more than the others
    favoriteBtn_->setRestingColor(Qt::white);
    auto* const slider = new LQPlayerSliderBar(this);
    slider->setWholeTrackBgColor(QColor(255, 255, 255, 102));
    auto* const mode = addButton();
    auto* const sound = addButton();
    PlayerButtons::bindPrevious(previous, source);
    PlayerButtons::bindPlay(play, source);
    PlayerButtons::bindNext(next, source);
    PlayerButtons::bindFavorite(favoriteBtn_, source, true);
    PlayerButtons::bindPlayMode(mode);
    PlayerButtons::bindMute(sound);
    slider->bindMainPlayer();
    // The favourite button was made in the initializer list, before these three, and would
    // otherwise come ahead of them when tabbing.
    setTabOrder(next, favoriteBtn_);

    int left = 0;
    // Puts a round control on the common middle line and moves left past it and one gap, so the
    // order of the calls is the order on screen.
    const auto place = [&](LQButton* control, int points) {
        const int side = scaled(points);
        control->setCornerRadius(side / 2.0);
        control->setGeometry(left, scaled(controlsMiddle) - side / 2, side, side);
        left += side + scaled(gap);
    };
    place(downloadBtn_, 40);
    place(previous, 48);
    place(play, 60);
    place(next, 48);
    place(favoriteBtn_, 40);
    const int sliderLeft = left;
    // The last two controls are counted from the right edge and the slider takes what lies
    // between. At full scale the first five end at 396 with their gap, the mode button starts at
    // 810, and the slider gets 810 - 32 - 396 = 382.
    left = width() - scaled(10 + 40 + gap + 40);
    slider->setGeometry(sliderLeft, scaled(controlsMiddle) - 10, left - scaled(gap) - sliderLeft, 20);
    place(mode, 40);
    place(sound, 40);

    connect(downloadBtn_, &LQButton::clicked, this, [] {
        // The song is looked up at the click, not when the button was bound. An id of zero or less
        // sends no command.
        if (const qint64 song = currentSongId(); song > 0)
            LQShell::sharedInstance().exec(u"lqcommand://download/add"_s, {{u"songIds"_s, song}});
    });
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlayItemChangedNotification, [this](const auto&) { playItemChanged(); });
    center.addObserver(this, LQSongDownloadStatusChangedNotification,
                       [this](const auto&) { updateDownloadStatus(); });
    // The notifications tell of changes only, so the song that is already there is put in by hand.
    playItemChanged();
}

LQIconButton* LQFullScreenModePlayerView::addButton() {
    auto* const button = new LQIconButton(this);
    button->setIconHeight(28);
    button->setTitleColor(Qt::white);
    return button;
}

void LQFullScreenModePlayerView::playItemChanged() {
    const LQSimpleSongVM song(LQPlayerService::sharedInstance().currentSong());
    songNameLabel_->setText(song.songName);
    artistNameLabel_->setText(song.artistName);
    favoriteBtn_->setEnabled(!song.isEmpty());
    downloadBtn_->setEnabled(!song.isLocal);
    // The icon depends on the song as well as on the downloads, so a new song needs it worked out
    // again.
    updateDownloadStatus();
}

void LQFullScreenModePlayerView::updateDownloadStatus() {
    const bool isThere = LQLocalMusic::isLocalSongBySongId(currentSongId());
    downloadBtn_->setIcon(isThere ? u"download_ok_normal"_s : u"download_normal"_s);
}
