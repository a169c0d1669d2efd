/*
 * Wires the controls to the player, shows its song and lays everything out by hand. Changes of the
 * song or of the active list come in through playItemChanged, which renews texts, links, cover and
 * buttons and then runs the layout again, as the widths depend on the texts. What the user does
 * goes out as shell commands, through PlayerButtons or straight to the player service. ground_ is
 * shared: its current value fades the painted ground, its end value picks the artist's colour.
 */
#include "LQPlayerView.h"

#include "CoverButton.h"
#include "LQPlayerSliderBar.h"
#include "LQPlayerToneQualityController.h"
#include "Lyrics/Desktop/LQLyric.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Radio/LQRadioPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/PlayerButtons.h"
#include "PlayerViews/Song/SongCover.h"
#include "PlayerViews/Song/SongMenu.h"
#include "PlayerViews/SoundEffect/LQPlayerSoundEffectVC.h"
#include "QualityButton.h"
#include "Shell/LQShell.h"
#include "SongChangeNotice.h"
#include "SongLists/LQFavoriteButton.h"
#include "SongLists/LQSongCollectService.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Base/LQShowWhatFits.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Href/LQHref.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

const QString source = u"playbar"_s;
// The cover fills the part below the see-through strip: 82 - 10 = 72.
constexpr int coverSide = LQPlayerView::barHeight - LQPlayerView::overlap;
constexpr int playSide = 42;
constexpr int leastTextWidth = 80, mostTextWidth = 190;
constexpr int leastVolumeWidth = 50, mostVolumeWidth = 80;
constexpr int groundFade = 150; // ms

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

void exec(const QString& command) {
    LQShell::sharedInstance().exec(command);
}

// The buttons show icons only, so the tooltip's text also serves as the name for screen readers.
void name(QWidget* button, const QString& text) {
    button->setAccessibleName(text);
    button->setToolTip(text);
}

} // namespace

LQPlayerView::LQPlayerView(QWidget* parent)
    : LQView(parent), songCoverImageView_(new SongCover(this)), coverButton_(new CoverButton(this)),
      songNameLabel_(new LQPrimaryLinkLabel(this)), artistNameLabel_(new LQLinkLabel(this)),
      toneBtn_(new QualityButton(this)), favoriteBtn_(new LQFavoriteButton(this)),
      moreBtn_(new LQToolbarButton(u"player_more_normal"_s, this)), previousBtn_(new LQToolbarButton(this)),
      playBtn_(new LQIconButton(this)), nextBtn_(new LQToolbarButton(this)),
      soundBtn_(new LQToolbarButton(this)), slider_(new LQSlider(this)),
      cycleModeBtn_(new LQToolbarButton(this)),
      equalizerBtn_(new LQToolbarButton(u"player_equalizer_normal"_s, this)),
      lyricsBtn_(new LQToolbarButton(u"player_lyrics_normal"_s, this)),
      playListBtn_(new LQToolbarButton(this)), playerSliderBar_(new LQPlayerSliderBar(this)),
      toneQualityController_(new LQPlayerToneQualityController(this)), notice_(new SongChangeNotice(this)) {
    songCoverImageView_->setImageSize({coverSide, coverSide});
    // Reads currentSong_ when the picture has loaded, not when it was asked for.
    songCoverImageView_->setImageDidLoadBlock(
        [this](const QImage& cover) { notice_->songDidChange(currentSong_, cover); });
    connect(notice_, &SongChangeNotice::mainWindowRequested, this, &LQPlayerView::mainWindowRequested);
    connect(coverButton_, &LQButton::clicked, this, [] { exec(u"lqcommand://player/show"_s); });

    PlayerButtons::bindPrevious(previousBtn_, source);
    PlayerButtons::bindPlay(playBtn_, source);
    playBtn_->setCornerRadius(playSide / 2.0);
    playBtn_->setTitleColor(Qt::white);
    PlayerButtons::bindNext(nextBtn_, source);
    PlayerButtons::bindFavorite(favoriteBtn_, source, false);
    PlayerButtons::bindPlayMode(cycleModeBtn_);
    PlayerButtons::bindMute(soundBtn_);
    name(moreBtn_, u"更多"_s);
    name(equalizerBtn_, u"音效"_s);
    name(lyricsBtn_, u"桌面歌词"_s);
    connect(toneBtn_, &LQButton::clicked, this, &LQPlayerView::changeQuality);
    connect(moreBtn_, &LQButton::clicked, this, &LQPlayerView::showMoreAction);
    connect(equalizerBtn_, &LQButton::clicked, this, &LQPlayerView::changeEqualizer);
    connect(lyricsBtn_, &LQButton::clicked, this, LQLyric::toggleDesktopLyricWindow);
    connect(playListBtn_, &LQButton::clicked, this, &LQPlayerView::playListOrDislike);

    // Only notes where the next page was opened from; the link itself is set with each song in
    // playItemChanged. The lambda keeps its own copy of the control's name, as it outlives this
    // call.
    const auto leads = [this](LQLinkLabel* label, const QString& control) {
        connect(label, &LQLinkLabel::clicked, this,
                [control] { LQStatistics::markNextPageShowFromControl(control, u"homerecommend"_s); });
    };
    leads(songNameLabel_, u"playbar.songname"_s);
    leads(artistNameLabel_, u"playbar.artistname"_s);
    artistNameLabel_->setUnderlinesWhenHover(false);

    ground_.setDuration(groundFade);
    // Both ends at 1 give the animation a current value of 1 before it has ever run, so the first
    // paint shows the full ground.
    ground_.setStartValue(1.0);
    ground_.setEndValue(1.0);
    connect(&ground_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));

    slider_->setAccessibleName(u"音量"_s);
    // Set before the connection below, so that the starting value isn't sent back to the player as
    // a change.
    slider_->setValue(player().volume());
    connect(slider_, &LQSlider::valueChanged, &player(), &LQPlayerService::setVolume);
    connect(&player(), &LQPlayerService::volumeChanged, slider_, &LQSlider::setValue);
    connect(&player(), &LQPlayerService::playQualityChanged, this, &LQPlayerView::showQuality);
    playerSliderBar_->bindMainPlayer();

    // The active list matters too: the last button is a dislike for a radio and a play list
    // otherwise.
    for (const QString& change : {LQPlayItemChangedNotification, LQPlaylistActiveChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(this, change,
                                                                  [this](const auto&) { playItemChanged(); });
    playItemChanged();
}

LQPlayerView::~LQPlayerView() = default;

void LQPlayerView::playItemChanged() {
    const LQSimpleSongVM song(player().currentSong());
    // Compared before currentSong_ is replaced. The notification can come again for the same song,
    // which then needs neither a new cover nor another question about favourites; a changed cover
    // address counts as another song.
    const bool isOther = !song.isSameSong(currentSong_) || song.coverImage != currentSong_.coverImage;
    // Must come before showCover: its callback hands currentSong_ to the notice, and a picture
    // that loads at once would be announced with the previous song.
    currentSong_ = song;
    const bool isEmpty = song.isEmpty();
    songNameLabel_->setText(isEmpty ? u"Sonavel"_s : song.songName);
    artistNameLabel_->setText(isEmpty ? QString() : song.artistName);
    artistNameLabel_->setHidden(artistNameLabel_->text().isEmpty()); // else Tab stops at nothing
    LQHref::set(songNameLabel_, song.songHref());
    LQHref::set(artistNameLabel_, song.artistHref());
    for (QWidget* const control :
         std::initializer_list<QWidget*>{songNameLabel_, coverButton_, toneBtn_, favoriteBtn_, moreBtn_})
        control->setEnabled(!isEmpty);
    // At the start an empty song may equal the empty currentSong_; isEmpty sees to it that the
    // cover is set even then.
    if (isOther || isEmpty)
        songCoverImageView_->showCover(song.coverImage);
    if (isOther && !song.isLocal) // the answer comes as a change of the favourites
        LQSongCollectService::globalService().getFavoriteForSong(song.identifier(), [](bool) {});
    showPlayListButton();
    showQuality();
    // Serves as a plain layout call: resizeEvent doesn't use its argument. Text widths, the
    // artist's presence and the list's button may have changed without any resize.
    resizeEvent(nullptr);
}

void LQPlayerView::showPlayListButton() {
    const bool isRadio = LQPlaylistManager::sharedInstance().activeList()->type() == LQSongPlaylist::Radio;
    playListBtn_->setIcon(isRadio ? u"dislike_normal"_s : u"play-list"_s);
    name(playListBtn_, isRadio ? u"不喜欢"_s : u"播放列表"_s);
}

void LQPlayerView::playListOrDislike() {
    // Asks for the list's type at the click. A list that is neither a song list nor a radio does
    // nothing here.
    const auto list = LQPlaylistManager::sharedInstance().activeList();
    if (list->type() == LQSongPlaylist::SongList)
        exec(u"lqcommand://player/playlist"_s);
    else if (const auto radio = std::dynamic_pointer_cast<LQRadioPlaylist>(list))
        radio->dislikeCurrent();
}

void LQPlayerView::showQuality() {
    if (player().canChangePlayQualityForCurrentSong())
        toneBtn_->setQuality(player().playQuality());
    else
        toneBtn_->setLocal();
}

void LQPlayerView::changeQuality() {
    if (player().canChangePlayQualityForCurrentSong())
        toneQualityController_->showPopoverOf(toneBtn_);
    else
        LQToast::show(u"本地歌曲不支持音质切换"_s);
}

void LQPlayerView::changeEqualizer() {
    // Kept after its first use, unlike the popover of qualities, whose rows depend on the song.
    if (!equalizer_) {
        equalizer_ = std::make_unique<LQPopover>(LQPopover::Transient);
        equalizer_->setContentView(new LQPlayerSoundEffectVC);
    }
    equalizer_->showRelativeToRect(equalizerBtn_->rect(), equalizerBtn_, Qt::TopEdge);
}

void LQPlayerView::showMoreAction() {
    if (currentSong_.isLocal)
        return LQToast::show(u"本地歌曲暂不支持更多功能"_s);
    SongMenu menu(currentSong_);
    menu.addSimilarSongs();
    menu.addDownload();
    menu.addToSongList();
    menu.addComments();
    menu.addShare();
    // The height is asked for only after the entries are in, as it grows with them. The menu's
    // lower edge then lies 8 above the button: a height of 200 puts its top at -208.
    menu.exec(moreBtn_->mapToGlobal(QPoint(0, -menu.sizeHint().height() - 8)));
}

void LQPlayerView::setBarAlpha(double value) {
    ground_.stop();
    // Starts from what is seen now, so a fade that is turned round midway doesn't jump: stopped at
    // 0.5 on its way to 0, it goes from 0.5 to the new value.
    ground_.setStartValue(ground_.currentValue());
    ground_.setEndValue(value);
    ground_.start();
    // Needs the new end value, so it comes after setEndValue.
    showArtistColor();
}

void LQPlayerView::setPresented(bool presented) {
    coverButton_->setPresented(presented);
}

void LQPlayerView::viewDidChangeStyle() {
    artistNameLabel_->setFont(LQStyle::currentStyle()->F12);
    artistNameLabel_->setHoverTextColor(LQStyle::currentStyle()->CA0);
    showArtistColor();
    playBtn_->setBackgroundColor(LQStyle::currentStyle()->CA0);
    playerSliderBar_->setWholeTrackBgColor(LQStyle::currentStyle()->hoverColor);
    update();
}

void LQPlayerView::showArtistColor() {
    const auto style = LQStyle::currentStyle();
    // Goes by the fade's goal and not by its present value, so the colour changes once, at the
    // beginning of the fade.
    artistNameLabel_->setTextColor(ground_.endValue().toDouble() > 0 ? style->CB1
                                                                     : style->secondaryTextOnPicture());
}

void LQPlayerView::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    // Applies to the ground and its upper line alone. The controls are child widgets that paint
    // themselves, so they stay at opacity 0.
    painter.setOpacity(ground_.currentValue().toDouble());
    painter.fillRect(rect().adjusted(0, overlap, 0, 0), style->isNight ? style->CC2 : style->CC1);
    painter.fillRect(0, overlap, width(), 1, style->CL1);
}

void LQPlayerView::resizeEvent(QResizeEvent*) {
    // `bottom` counts from the bar's lower edge: 24 for a button 24 high puts its top at 82 - 24 -
    // 24 = 34. Returns the widget's right edge, from which the next one is placed.
    const auto place = [this](QWidget* widget, int left, int bottom, QSize size) {
        widget->setGeometry(QRect(QPoint(left, height() - bottom - size.height()), size));
        return left + size.width();
    };
    constexpr QSize small(24, 24);
    // The play button stays in the window's middle whatever the sides hold. At width 1000 it
    // starts at 479, and the previous button at 439.
    const int playLeft = (width() - playSide) / 2;
    const int previousLeft = playLeft - 16 - 24;
    const int textLeft = place(songCoverImageView_, 0, 0, {coverSide, coverSide}) + 8;
    place(coverButton_, 0, 0, {coverSide, coverSide});
    // The cover goes when it would come closer than 16 to the previous button: below a width of
    // 298, where previousLeft falls under 72 + 16 = 88.
    for (QWidget* const cover : std::initializer_list<QWidget*>{songCoverImageView_, coverButton_})
        cover->setVisible(coverSide + 16 <= previousLeft);
    const int leftRoom = previousLeft - 16 - textLeft;
    // The text's least width is set aside before the buttons get any room. At width 1000 leftRoom
    // is 439 - 16 - 80 = 343; with all three buttons shown, 134 wide together, the text could have
    // 209 and is held to 190.
    const int besideText = LQShowWhatFits(
        leftRoom - leastTextWidth, {{favoriteBtn_, 16 + 24}, {moreBtn_, 16 + 24}, {toneBtn_, 16 + 38}});
    const int textRoom = std::min(mostTextWidth, leftRoom - besideText);
    const auto placeText = [&](QLabel* label, int bottom, int height) {
        return place(label, textLeft, bottom, {std::min(label->sizeHint().width(), textRoom), height});
    };
    const bool hasArtist = !artistNameLabel_->text().isEmpty(); // opened files may have none
    // Without an artist the name moves to the middle of the 72 visible points: 26 + 20 / 2 = 36.
    // The wider of the two labels decides where the buttons begin.
    const int textRight =
        std::max(placeText(songNameLabel_, hasArtist ? 35 : 26, 20), placeText(artistNameLabel_, 17, 17));
    int left = textRight;
    // A hidden button must not leave a gap. isHidden() tells of an explicit hide, whereas
    // isVisible() is also false as long as the window itself isn't shown.
    if (!toneBtn_->isHidden())
        left = place(toneBtn_, left + 16, 24, {38, 24});
    left = place(favoriteBtn_, left + 16, 24, small);
    place(moreBtn_, left + 16, 24, small);

    place(previousBtn_, previousLeft, 24, small);
    left = place(playBtn_, playLeft, 15, {playSide, playSide});
    left = place(nextBtn_, left + 16, 24, small) + 16;

    int right = width() - 24;
    const int room = right - left;
    // What is left over widens the volume slider from 50 up to 80. At width 1000 the room is 976 -
    // 577 = 399; with everything shown, 238 wide, 161 remain and the slider gets its full 80.
    const int rest = room - LQShowWhatFits(room, {{soundBtn_, 24},
                                                  {slider_, 4 + leastVolumeWidth},
                                                  {playListBtn_, 16 + 24},
                                                  {cycleModeBtn_, 16 + 24},
                                                  {equalizerBtn_, 16 + 24},
                                                  {lyricsBtn_, 16 + 24}});
    const int volume = std::min(leastVolumeWidth + rest, mostVolumeWidth);
    // Placed from the right edge inwards, so hidden ones let the others move up. At width 1000 the
    // play list's button starts at 952 and the next one ends at 936.
    for (QWidget* const button : {playListBtn_, lyricsBtn_, equalizerBtn_, cycleModeBtn_}) {
        if (button->isHidden())
            continue;
        place(button, right - 24, 24, small);
        right -= 24 + 16;
    }
    if (!slider_->isHidden())
        right = place(slider_, right - volume, 28, {volume, 16}) - volume - 4;
    place(soundBtn_, right - 24, 24, small);
    // Twice the overlap in height centres it on the ground's upper edge: half over the see-through
    // strip, half over the bar.
    playerSliderBar_->setGeometry(0, 0, width(), 2 * overlap);
}

// A press at height 4 is ignored, one at 10 or below is accepted and ends here, even between the
// controls.
void LQPlayerView::mousePressEvent(QMouseEvent* event) {
    // The see-through part belongs to the page below; Qt passes what is ignored on to the parent only.
    event->setAccepted(event->position().y() >= overlap);
}
