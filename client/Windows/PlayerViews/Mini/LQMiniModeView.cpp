/*
 * Shows the current song on a strip of fixed size, where the song's texts and the three playback
 * buttons share one place and the pointer decides which are seen. Song changes refresh everything,
 * while progress is followed only as long as the strip can be seen. The progress line runs by
 * itself between reports, started and paused as playback and visibility change. Closing and
 * returning to the main window are left to the owner through signals.
 */
#include "LQMiniModeView.h"

#include "Lyrics/Desktop/LQLyric.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/PlayerButtons.h"
#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "PlayerViews/Song/SongCover.h"
#include "SongLists/LQFavoriteButton.h"
#include "Widgets/Base/LQSight.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Slider/LQProgressBar.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

const QString source = u"minimode"_s;

// Lit while the desktop lyric is shown.
class LyricsButton : public LQToolbarButton {
public:
    explicit LyricsButton(QWidget* parent) : LQToolbarButton(u"player_lyrics_normal"_s, parent) {
        setAccessibleName(u"桌面歌词"_s);
        setToolTip(accessibleName());
        connect(this, &LQButton::clicked, this, LQLyric::toggleDesktopLyricWindow);
        // The lyric can be toggled from elsewhere too, so the colour follows the notification and
        // not the click.
        platform::NotificationCenter::defaultCenter().addObserver(
            this, kLQLyricToggleNotification, [this](const auto&) { viewDidChangeStyle(); });
    }

    // Serves both a change of style and a toggle of the lyric, since the colour depends on both.
    void viewDidChangeStyle() override {
        const auto style = LQStyle::currentStyle();
        const QColor color = LQLyric::desktopLyricHidden() ? style->CB0 : style->CA0;
        setTitleColor(color);
        setHoverTitleColor(color);
    }
};

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

} // namespace

LQMiniModeView::LQMiniModeView(QWidget* parent)
    : LQView(parent), songCoverImageView_(new SongCover(this)), songNameLabel_(new LQPrimaryLabel(this)),
      artistNameLabel_(new LQSecondaryLabel(this)),
      progressBar_(new LQProgressBar(0, QColor::fromRgba(0x00FF410F))), sight_(new LQSight(this)) {
    // It was built without a parent; from here on the view owns it.
    progressBar_->setParent(this);
    progressBar_->setBackgroundColor(Qt::transparent);
    // The progress line below is placed by height() and width(), so the size has to be set first:
    // 60 high puts it at 57.
    resize(sizeHint());
    setFocusPolicy(Qt::ClickFocus);
    // Makes a button at a fixed place and returns it, so that the caller can connect or bind it.
    // An empty icon leaves the button without one.
    const auto add = [this](const QString& icon, const QString& name, QRect place) {
        auto* const button = new LQToolbarButton(this);
        if (!icon.isEmpty())
            button->setIcon(icon);
        button->setAccessibleName(name);
        button->setToolTip(name);
        button->setGeometry(place);
        return button;
    };
    connect(add(u"ic-clear"_s, u"关闭"_s, {5, 11, 16, 16}), &LQButton::clicked, this,
            &LQMiniModeView::closeRequested);
    connect(add(u"exit_minimode"_s, u"切换到主窗口"_s, {5, 32, 16, 16}), &LQButton::clicked, this,
            &LQMiniModeView::mainWindowRequested);
    // No icon or name is given here; the bind calls further down tie these buttons to the player.
    auto* const previous = add({}, {}, {82, 18, 24, 24});
    auto* const play = add({}, {}, {122, 14, 32, 32});
    play->setIconHeight(32);
    auto* const next = add({}, {}, {172, 18, 24, 24});
    // These three reach from 82 to 196, within the 74 to 208 of the texts, so the two groups must
    // never show together. The other buttons start at 216 and stay visible.
    controls_ = {previous, play, next};
    auto* const favorite = new LQFavoriteButton(this);
    favorite->setGeometry(216, 18, 24, 24);
    (new LyricsButton(this))->setGeometry(248, 18, 24, 24);
    auto* const mode = add({}, {}, {280, 18, 24, 24});
    PlayerButtons::bindPrevious(previous, source);
    PlayerButtons::bindPlay(play, source);
    PlayerButtons::bindNext(next, source);
    PlayerButtons::bindFavorite(favorite, source, true);
    PlayerButtons::bindPlayMode(mode);

    songCoverImageView_->setGeometry(26, 10, 40, 40);
    songCoverImageView_->setImageSize({40, 40});
    songCoverImageView_->setCornerLevel(1);
    songNameLabel_->setGeometry(74, 11, 134, 20);
    artistNameLabel_->setGeometry(74, 30, 134, 20);
    progressBar_->setGeometry(0, height() - 3, width(), 3);
    // Needs controls_ to be filled, or the playback buttons would begin on top of the texts.
    switchSongNameOrControl(false);

    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlayItemChangedNotification, [this](const auto&) { playItemChanged(); });
    center.addObserver(this, LQPlayProgressChangedNotification, [this](const auto& progress) {
        // Reports that come while the strip is out of sight are dropped. updateProgress fetches
        // the position anew when sight_ changes.
        if (sight_->isSeen())
            progressBar_->update(progress.userInfo[u"progress"_s].toDouble());
    });
    connect(&player(), &LQPlayerService::playingChanged, this, &LQMiniModeView::updateProgress);
    connect(sight_, &LQSight::changed, this, &LQMiniModeView::updateProgress);
    // Fills in the song that was current before the observers were added.
    playItemChanged();
}

void LQMiniModeView::playItemChanged() {
    const LQSimpleSongVM song(player().currentSong());
    // This also runs at every showing, and a cover that is already there isn't asked for again. An
    // empty address is passed on each time, even if the view holds an empty one.
    if (song.coverImage != songCoverImageView_->imageUrl() || song.coverImage.isEmpty())
        songCoverImageView_->showCover(song.coverImage);
    songNameLabel_->setText(song.songName);
    artistNameLabel_->setText(song.artistName);
    // The only call that hands over the duration as well; the others give just the position.
    progressBar_->update(player().progress(), song.duration);
}

// The line moves by itself, which it needn't where nobody sees it.
void LQMiniModeView::updateProgress() {
    // The position is set before the line starts, so it runs on from where the player really is.
    // Playing while out of sight counts as paused for the line.
    progressBar_->update(player().progress());
    if (sight_->isSeen() && player().isPlaying())
        progressBar_->start();
    else
        progressBar_->pause();
}

void LQMiniModeView::switchSongNameOrControl(bool controls) {
    songNameLabel_->setVisible(!controls);
    artistNameLabel_->setVisible(!controls);
    // Only the buttons that lie over the texts are in this list.
    for (QWidget* const control : controls_)
        control->setVisible(controls);
}

void LQMiniModeView::enterEvent(QEnterEvent*) {
    switchSongNameOrControl(true);
}

void LQMiniModeView::leaveEvent(QEvent*) {
    switchSongNameOrControl(false);
}

void LQMiniModeView::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    setFocus(); // else the first button has it, ring and all
    // Catches up with the progress that was not followed while the strip was hidden.
    playItemChanged();
    // A window closed under the pointer never hears that it left.
    switchSongNameOrControl(rect().contains(mapFromGlobal(QCursor::pos())));
}

void LQMiniModeView::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    songNameLabel_->setFont(style->F12);
    artistNameLabel_->setFont(style->F12);
    setBackgroundColor(style->CC1);
}
