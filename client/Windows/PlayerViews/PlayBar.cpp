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

namespace {

constexpr int coverSide = 48;
constexpr int margin = 16;
constexpr int buttonSide = 32;

QString clockText(double seconds) {
    const auto whole = qint64(std::max(seconds, 0.0));
    return QStringLiteral("%1:%2")
        .arg(whole / 60, 2, 10, QLatin1Char('0'))
        .arg(whole % 60, 2, 10, QLatin1Char('0'));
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
        painter.drawEllipse(QRectF(rect()).adjusted(2, 2, -2, -2));
    }
};

// The whole cover is one button: it opens the player.
class Cover : public LQImageView {
public:
    Cover(QWidget* parent, std::function<void()> clicked) : LQImageView(parent), clicked(std::move(clicked)) {
        setCursor(Qt::PointingHandCursor);
    }

protected:
    void mousePressEvent(QMouseEvent* event) override { event->accept(); }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
            clicked();
    }
    void paintEvent(QPaintEvent* event) override {
        LQImageView::paintEvent(event);
        if (!image().isNull())
            return;
        const QImage note = LQImageUtils::imageWithTintColor(
            LQImageUtils::imageNamed(QStringLiteral("song-note")), LQStyle::currentStyle()->CB2);
        QPainter(this).drawImage(QPointF((width() - 24) / 2.0, (height() - 24) / 2.0), note);
    }

private:
    std::function<void()> clicked;
};

} // namespace

PlayBar::PlayBar(QWidget* parent)
    : LQView(parent), cover(new Cover(this, [this] { emit coverTapped(); })), title(new LQLabel(this)),
      artist(new LQLabel(this)), time(new LQLabel(this)), progress(new LQSliderBar(this)),
      previous(addButton(QStringLiteral("play-previous"), QStringLiteral("上一首"), &PlayBar::playPrevious)),
      play(addButton(QStringLiteral("play-play"), QStringLiteral("播放"), &PlayBar::playOrPause)),
      next(addButton(QStringLiteral("play-next"), QStringLiteral("下一首"), &PlayBar::playNext)),
      mute(new LQToolbarButton(this)), volume(new LQSlider(this)),
      playList(addButton(QStringLiteral("play-list"), QStringLiteral("播放列表"), &PlayBar::playListTapped)) {
    cover->setCornerLevel(1);
    cover->setImageScaling(LQImageView::ScaleToFill);
    cover->setImageSize({coverSide, coverSide});
    time->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    progress->setIndicatorView(new Knob);
    progress->setAccessibleName(QStringLiteral("播放进度"));
    progress->setDidEndTouch([this] { emit seek(progress->value()); });
    volume->setAccessibleName(QStringLiteral("音量"));
    connect(volume, &LQSlider::valueChanged, this, [this](double value) {
        showVolumeIcon();
        emit volumeChanged(value);
    });
    connect(mute, &LQButton::clicked, this, [this] {
        const double before = volume->value();
        volume->setValue(before > 0 ? 0 : volumeBeforeMute);
        if (before > 0)
            volumeBeforeMute = before;
        showVolumeIcon();
        emit volumeChanged(volume->value());
    });
    showSong({});
    showPlaying(false);
    showProgress(0, 0);
    showVolumeIcon();
}

LQToolbarButton* PlayBar::addButton(const QString& icon, const QString& name, void (PlayBar::*signal)()) {
    auto* const button = new LQToolbarButton(icon, this);
    button->setAccessibleName(name);
    button->setToolTip(name);
    connect(button, &LQButton::clicked, this, signal);
    return button;
}

void PlayBar::showSong(const std::optional<Song>& song) {
    title->setText(song ? song->title : QStringLiteral("Pelora"));
    artist->setText(song ? song->artist : QStringLiteral("听见好音乐"));
    const bool remote = song && song->cover.startsWith(QLatin1String("http"));
    cover->setImageUrl(remote ? song->cover : QString());
    if (!remote)
        cover->setImage(song && !song->cover.isEmpty() ? QImage(song->cover) : QImage());
    for (QWidget* const control : std::initializer_list<QWidget*>{previous, play, next, progress})
        control->setEnabled(song.has_value());
    progress->setVisible(song.has_value());
    time->setVisible(song.has_value());
    resizeEvent(nullptr);
}

void PlayBar::showPlaying(bool playing) {
    play->setIcon(playing ? QStringLiteral("play-pause") : QStringLiteral("play-play"));
    play->setAccessibleName(playing ? QStringLiteral("暂停") : QStringLiteral("播放"));
    play->setToolTip(play->accessibleName());
}

void PlayBar::showProgress(double position, double duration) {
    // Each repaint composes the whole window anew, so it has to show something.
    const double share = duration > 0 ? position / duration : 0;
    const auto pixel = [this](double value) { return qRound(value * progress->width()); };
    if (!progress->isHighlighted() && pixel(share) != pixel(progress->value()))
        progress->setValue(share);
    time->setText(clockText(position) + QStringLiteral(" / ") + clockText(duration));
}

void PlayBar::showVolume(double value) {
    volume->setValue(value);
    showVolumeIcon();
}

void PlayBar::showVolumeIcon() {
    const bool silent = volume->value() <= 0;
    mute->setIcon(silent ? QStringLiteral("play-volume-off") : QStringLiteral("play-volume"));
    mute->setAccessibleName(silent ? QStringLiteral("取消静音") : QStringLiteral("静音"));
    mute->setToolTip(mute->accessibleName());
}

void PlayBar::setBarAlpha(double value) {
    alpha = value;
    update();
}

void PlayBar::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    title->setFont(style->F14);
    title->setTextColor(style->CB0);
    artist->setFont(style->F12);
    artist->setTextColor(style->CB1);
    time->setFont(style->F12);
    time->setTextColor(style->CB1);
    progress->setLeftTrackColor(style->CA0);
    cover->setBackgroundColor(style->CC3);
    update();
}

void PlayBar::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setOpacity(alpha);
    painter.fillRect(rect().adjusted(0, overlap, 0, 0), style->isNight ? style->CC2 : style->CC1);
    painter.fillRect(0, overlap, width(), 1, style->CL1);
}

void PlayBar::resizeEvent(QResizeEvent*) {
    const int middle = overlap + (height() - overlap) / 2;
    const auto place = [middle](QWidget* widget, int left, int width, int height) {
        widget->setGeometry(left, middle - height / 2, width, height);
        return left + width;
    };
    progress->setGeometry(0, 0, width(), 2 * overlap);
    const int centre = width() / 2;
    place(play, centre - buttonSide / 2, buttonSide, buttonSide);
    place(previous, centre - buttonSide * 3 / 2 - 20, buttonSide, buttonSide);
    place(next, centre + buttonSide / 2 + 20, buttonSide, buttonSide);

    const int textLeft = place(cover, margin, coverSide, coverSide) + 12;
    const int textWidth = previous->x() - 24 - textLeft;
    const bool twoLines = !artist->text().isEmpty(); // opened files have no artist
    title->setGeometry(textLeft, twoLines ? middle - 21 : middle - 10, textWidth, 20);
    artist->setGeometry(textLeft, middle + 2, textWidth, 18);

    int left = width() - margin - buttonSide;
    place(playList, left, buttonSide, buttonSide);
    left -= 12 + 90;
    place(volume, left, 90, 20);
    left -= 4 + buttonSide;
    place(mute, left, buttonSide, buttonSide);
    place(time, left - 12 - 110, 110, 20);
}

void PlayBar::mousePressEvent(QMouseEvent* event) {
    // The see-through part belongs to the page below; Qt passes what is ignored on to the parent only.
    event->setAccepted(event->position().y() >= overlap);
}
