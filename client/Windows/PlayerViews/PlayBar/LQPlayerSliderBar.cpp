/*
 * Follows the player by polling, and only while the bar is bound, seen and playing. Each new value
 * or total passes through updateTime, which writes the bubble's text; the bubble keeps that text
 * as a ready picture. While the bar is highlighted, the player's position doesn't overwrite its
 * value. When the touch ends, the value goes the other way, to the player.
 */
#include "LQPlayerSliderBar.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQSong.h"
#include "Widgets/Base/LQSight.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int refreshInterval = 100; // ms
constexpr QSize bubbleSize(77, 20);

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

// Minutes don't roll over into hours: 125 gives "2:05", 3725 gives "62:05".
QString clock(qint64 seconds) {
    return u"%1:%2"_s.arg(seconds / 60).arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

} // namespace

class LQPlayerSliderBar::Bubble : public QWidget {
public:
    Bubble() { resize(bubbleSize); }

    void setContent(const QString& text) {
        // The new text is stored in either case; only a different one drops the picture and
        // repaints.
        if (std::exchange(content_, text) == text)
            return;
        picture_ = {};
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        // The ratio changes when the window goes to a screen of another scale, and the old picture
        // would be blurred there.
        if (picture_.isNull() || picture_.devicePixelRatio() != devicePixelRatioF())
            drawPicture();
        QPainter(this).drawPixmap(0, 0, picture_);
    }

private:
    void drawPicture() {
        // Made in device pixels, then given the ratio, so that the painter below works in the
        // widget's own coordinates. A new pixmap's content is undefined, hence the fill.
        picture_ = QPixmap(size() * devicePixelRatioF());
        picture_.setDevicePixelRatio(devicePixelRatioF());
        picture_.fill(Qt::transparent);
        QPainter painter(&picture_);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0, 0, 0, 179));
        painter.drawRoundedRect(rect(), height() / 2.0, height() / 2.0);
        QFont font = LQStyle::currentStyle()->F10;
        font.setWeight(QFont::Normal);
        painter.setFont(font);
        painter.setPen(QColor(0xE0E0E0));
        painter.drawText(rect(), Qt::AlignCenter, content_);
    }

    QString content_;
    QPixmap picture_; // it moves far more often than its text changes
};

LQPlayerSliderBar::LQPlayerSliderBar(QWidget* parent)
    : LQSliderBar(parent), bubble_(new Bubble), sight_(new LQSight(this)) {
    setIndicatorStickPosition(3);
    setLeftTrackColor(QColor(0xFF410F));
    setIndicatorView(bubble_);
    setAccessibleName(u"播放进度"_s);
    updateTime();
}

void LQPlayerSliderBar::bindMainPlayer() {
    isBound_ = true;
    // Letting go also starts a paused song, from its new place.
    setDidEndTouch([this] {
        player().seek(value());
        player().play();
    });
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlayItemChangedNotification, [this](const auto&) { playerItemChanged(); });
    connect(&player(), &LQPlayerService::playingChanged, this, &LQPlayerSliderBar::updateTimer);
    connect(sight_, &LQSight::changed, this, &LQPlayerSliderBar::updateTimer);
    playerItemChanged();
    // Must follow playerItemChanged: shownSong_ is still empty there while an identity has at
    // least its slash, so that first call sets the value to 0.
    setValue(player().progress());
    updateTimer();
}

// Also comes when the song's preparation has ended: it is the same song then.
void LQPlayerSliderBar::playerItemChanged() {
    const auto song = player().currentSong();
    const QVariantMap fields = LQPlayerService::dictionaryWithSong(song);
    const QString identity = fields[u"audioId"_s].toString() + u'/' + fields[u"songId"_s].toString();
    setEnabled(song != nullptr);
    bubble_->setVisible(song != nullptr);
    setTotalDuration(song ? double(song->length) : 0);
    // The same song again keeps its place; another one starts at 0, unless the bar is highlighted
    // just then.
    if (std::exchange(shownSong_, identity) != identity && !isHighlighted())
        setValue(0);
}

void LQPlayerSliderBar::setValue(double value) {
    LQSliderBar::setValue(value);
    updateTime();
}

void LQPlayerSliderBar::setTotalDuration(double seconds) {
    totalDuration_ = seconds;
    updateTime();
}

QString LQPlayerSliderBar::timeText(double elapsed, double total) {
    // The end alone decides on the spaces, so they stay as they are while a song plays: 245 gives
    // "4:05" and spaces, 600 gives "10:00" and none.
    const QString end = clock(qint64(total));
    return clock(qint64(elapsed)) + (end.size() <= 4 ? u" / "_s : u"/"_s) + end;
}

void LQPlayerSliderBar::updateTime() {
    bubble_->setContent(timeText(value() * totalDuration_, maxValue() * totalDuration_));
}

void LQPlayerSliderBar::showProgress() {
    if (isHighlighted())
        return;
    if (totalDuration_ <= 0) // of a file whose tags don't tell
        setTotalDuration(player().duration());
    // A repaint composes the whole window anew, so it has to show something.
    const double now = player().progress();
    // With 245 seconds on 1000 pixels, a tick of 100 ms is about 0.4 pixel, so over half of the
    // ticks repaint nothing. In an hour-long song a pixel lasts 3.6 seconds, and there the
    // changing second keeps the time right.
    const auto pixel = [this](double value) { return int(value * width()); };
    const auto second = [this](double value) { return int(value * totalDuration_); };
    if (pixel(now) != pixel(value()) || second(now) != second(value()))
        setValue(now);
}

// Also shows a seek while paused, of which nothing else tells.
void LQPlayerSliderBar::updateTimer() {
    // Stopped first, so that each call decides anew. A bar that comes into sight catches up at
    // once, before the first tick.
    playerTimer_.stop();
    if (!isBound_ || !sight_->isSeen())
        return;
    showProgress();
    if (player().isPlaying())
        playerTimer_.start(refreshInterval, this);
}

void LQPlayerSliderBar::timerEvent(QTimerEvent*) {
    showProgress();
}
