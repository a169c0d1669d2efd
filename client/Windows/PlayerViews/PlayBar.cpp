/*
 * Draws the play bar and reports what the user does with it through signals, without knowing the
 * player itself. The owner feeds it through the show methods, for song, play state, progress and
 * volume. The top strip, overlap high, stays unpainted and lets clicks through, and the progress
 * slider straddles its lower edge. Layout is done by hand in the resize handler, which also runs
 * whenever the song changes.
 */
#include "PlayBar.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Slider/LQSliderBar.h"
#include "Widgets/Style/LQStyle.h"

#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int coverSide = 48;
constexpr int margin = 16;
constexpr int buttonSide = 32;

// Whole seconds, cut and not rounded, with negative values taken as zero: 75.9 gives 01:15.
// Minutes are not turned into hours, so 3725 gives 62:05.
QString clockText(double seconds) {
    const auto whole = qint64(std::max(seconds, 0.0));
    return u"%1:%2"_s.arg(whole / 60, 2, 10, QLatin1Char('0')).arg(whole % 60, 2, 10, QLatin1Char('0'));
}

class Knob : public QWidget {
public:
    Knob() { resize(12, 12); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(LQStyle::currentStyle()->CA0);
        // The 12 wide widget draws a dot of 8, which leaves 2 clear on each side.
        painter.drawEllipse(QRectF(rect()).adjusted(2, 2, -2, -2));
    }
};

// The whole cover is one button: it opens the player.
class Cover : public LQImageView {
public:
    Cover(QWidget* parent, std::function<void()> clicked)
        : LQImageView(parent), clicked_(std::move(clicked)) {
        setCursor(Qt::PointingHandCursor);
    }

protected:
    // Accepting the press makes the cover the receiver of the release that follows, and keeps the
    // press from going on to the bar.
    void mousePressEvent(QMouseEvent* event) override { event->accept(); }
    void mouseReleaseEvent(QMouseEvent* event) override {
        // Letting go outside the cover calls the click off, as with a usual button.
        if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
            clicked_();
    }
    void paintEvent(QPaintEvent* event) override {
        // The base class paints first, so the note lies on its background. It appears whenever
        // there is no image, be it for want of a song or of a cover.
        LQImageView::paintEvent(event);
        if (!image().isNull())
            return;
        // Tinted at each paint, so it takes the colour of the style in force.
        const QImage note = LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(u"song-note"_s),
                                                             LQStyle::currentStyle()->CB2);
        QPainter(this).drawImage(QPointF((width() - 24) / 2.0, (height() - 24) / 2.0), note);
    }

private:
    std::function<void()> clicked_;
};

} // namespace

PlayBar::PlayBar(QWidget* parent)
    : LQView(parent), cover_(new Cover(this, [this] { emit coverTapped(); })), title_(new LQLabel(this)),
      artist_(new LQLabel(this)), time_(new LQLabel(this)), progress_(new LQSliderBar(this)),
      previous_(addButton(u"play-previous"_s, u"上一首"_s, &PlayBar::playPrevious)),
      play_(addButton(u"play-play"_s, u"播放"_s, &PlayBar::playOrPause)),
      next_(addButton(u"play-next"_s, u"下一首"_s, &PlayBar::playNext)), mute_(new LQToolbarButton(this)),
      volume_(new LQSlider(this)),
      playList_(addButton(u"play-list"_s, u"播放列表"_s, &PlayBar::playListTapped)) {
    cover_->setCornerLevel(1);
    cover_->setImageScaling(LQImageView::ScaleToFill);
    cover_->setImageSize({coverSide, coverSide});
    time_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    progress_->setIndicatorView(new Knob);
    progress_->setAccessibleName(u"播放进度"_s);
    // The seek is sent once, when the slider is let go, and not for every step of a drag.
    progress_->setDidEndTouch([this] { emit seek(progress_->value()); });
    volume_->setAccessibleName(u"音量"_s);
    connect(volume_, &LQSlider::valueChanged, this, [this](double value) {
        showVolumeIcon();
        emit volumeChanged(value);
    });
    connect(mute_, &LQButton::clicked, this, [this] {
        // Has to be read before the slider is changed. From 0.6 a click goes to 0 and remembers
        // 0.6; the next click finds 0 and brings 0.6 back. A zero is never remembered, so unmuting
        // doesn't restore silence.
        const double before = volume_->value();
        volume_->setValue(before > 0 ? 0 : volumeBeforeMute_);
        if (before > 0)
            volumeBeforeMute_ = before;
        showVolumeIcon();
        emit volumeChanged(volume_->value());
    });
    // Puts the bar into its state without a song. This touches nearly all the children and runs
    // the layout, so it comes after they are made.
    showSong({});
    showPlaying(false);
    showProgress(0, 0);
    showVolumeIcon();
}

// Joins the click straight to one of the bar's own signals, so the button needs no handler.
LQToolbarButton* PlayBar::addButton(const QString& icon, const QString& name, void (PlayBar::*signal)()) {
    auto* const button = new LQToolbarButton(icon, this);
    button->setAccessibleName(name);
    button->setToolTip(name);
    connect(button, &LQButton::clicked, this, signal);
    return button;
}

// Without a song the bar shows two fixed texts, switches the playback controls off and hides
// progress and time.
void PlayBar::showSong(const std::optional<Song>& song) {
    title_->setText(song ? song->title : u"Pelora"_s);
    artist_->setText(song ? song->artist : u"听见好音乐"_s);
    cover_->setImageUrl(song ? song->cover : QString());
    for (QWidget* const control : std::initializer_list<QWidget*>{previous_, play_, next_, progress_})
        control->setEnabled(song.has_value());
    progress_->setVisible(song.has_value());
    time_->setVisible(song.has_value());
    // Whether there is an artist decides the height of the title, so the texts are placed anew.
    resizeEvent(nullptr);
}

// Icon and name tell what a click will do, not what is going on: pause while playing.
void PlayBar::showPlaying(bool playing) {
    play_->setIcon(playing ? u"play-pause"_s : u"play-play"_s);
    play_->setAccessibleName(playing ? u"暂停"_s : u"播放"_s);
    play_->setToolTip(play_->accessibleName());
}

void PlayBar::showProgress(double position, double duration) {
    // Each repaint composes the whole window anew, so it has to show something.
    const double share = duration > 0 ? position / duration : 0;
    // Compares in pixels: on a width of 1000, shares of 0.5001 and 0.5004 both fall on 500 and the
    // slider is left as it is, while 0.5006 moves it to 501.
    const auto pixel = [this](double value) { return qRound(value * progress_->width()); };
    // A highlighted slider is left alone too, so that reports of playback can't move it meanwhile.
    if (!progress_->isHighlighted() && pixel(share) != pixel(progress_->value()))
        progress_->setValue(share);
    time_->setText(clockText(position) + u" / "_s + clockText(duration));
}

void PlayBar::showVolume(double value) {
    volume_->setValue(value);
    showVolumeIcon();
}

void PlayBar::showVolumeIcon() {
    // Silence is read from the slider alone. No separate mute state is kept, so dragging to zero
    // looks the same as muting.
    const bool silent = volume_->value() <= 0;
    mute_->setIcon(silent ? u"play-volume-off"_s : u"play-volume"_s);
    mute_->setAccessibleName(silent ? u"取消静音"_s : u"静音"_s);
    mute_->setToolTip(mute_->accessibleName());
}

// Only the ground painted in paintEvent fades; the texts and buttons are widgets of their own and
// keep their strength.
void PlayBar::setBarAlpha(double value) {
    alpha_ = value;
    update();
}

void PlayBar::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    title_->setFont(style->F14);
    title_->setTextColor(style->CB0);
    artist_->setFont(style->F12);
    artist_->setTextColor(style->CB1);
    time_->setFont(style->F12);
    time_->setTextColor(style->CB1);
    progress_->setLeftTrackColor(style->CA0);
    cover_->setBackgroundColor(style->CC3);
    // The ground takes its colours from the style while painting, so it has to be painted again.
    update();
}

void PlayBar::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setOpacity(alpha_);
    // Starts below the overlap and leaves the strip above it clear. The dividing line goes on
    // after the fill, or it would be covered.
    painter.fillRect(rect().adjusted(0, overlap, 0, 0), style->isNight ? style->CC2 : style->CC1);
    painter.fillRect(0, overlap, width(), 1, style->CL1);
}

void PlayBar::resizeEvent(QResizeEvent*) {
    // The middle of the painted part, not of the whole widget; all but the progress slider are
    // centred on it.
    const int middle = overlap + (height() - overlap) / 2;
    const auto place = [middle](QWidget* widget, int left, int width, int height) {
        widget->setGeometry(left, middle - height / 2, width, height);
        return left + width;
    };
    // Twice the overlap high from the top, so the slider's own middle falls on the edge of the
    // painted part.
    progress_->setGeometry(0, 0, width(), 2 * overlap);
    const int centre = width() / 2;
    // With the centre at 500 the play button spans 484 to 516, the previous one 432 to 464 and the
    // next one 536 to 568, with gaps of 20.
    place(play_, centre - buttonSide / 2, buttonSide, buttonSide);
    place(previous_, centre - buttonSide * 3 / 2 - 20, buttonSide, buttonSide);
    place(next_, centre + buttonSide / 2 + 20, buttonSide, buttonSide);

    const int textLeft = place(cover_, margin, coverSide, coverSide) + 12;
    // Uses the place just given to the previous button, so that has to be set first. With the
    // button at 432 and the text starting at 76 this leaves 332.
    const int textWidth = previous_->x() - 24 - textLeft;
    const bool twoLines = !artist_->text().isEmpty(); // opened files have no artist
    // With an artist the title ends 1 above the middle and the artist starts 2 below it; alone,
    // the title is centred.
    title_->setGeometry(textLeft, twoLines ? middle - 21 : middle - 10, textWidth, 20);
    artist_->setGeometry(textLeft, middle + 2, textWidth, 18);

    // From here the controls are placed from right to left. A width of 1000 puts the list at 952,
    // the volume at 850, the mute button at 814 and the time at 692.
    int left = width() - margin - buttonSide;
    place(playList_, left, buttonSide, buttonSide);
    left -= 12 + 90;
    place(volume_, left, 90, 20);
    left -= 4 + buttonSide;
    place(mute_, left, buttonSide, buttonSide);
    place(time_, left - 12 - 110, 110, 20);
}

void PlayBar::mousePressEvent(QMouseEvent* event) {
    // The see-through part belongs to the page below; Qt passes what is ignored on to the parent only.
    event->setAccepted(event->position().y() >= overlap);
}
