#include "PlayingMarker.h"

#include "Player/Service/LQPlayerService.h"
#include "Widgets/Base/LQSight.h"

#include <QPainter>

namespace {

constexpr int stepTime = 120; // ms; below that each bar's move is no longer seen as one
constexpr int heights[] = {4, 9, 13, 8, 5, 11, 14, 7, 10, 6, 12, 9};

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

} // namespace

PlayingMarker::PlayingMarker(QWidget* parent) : QWidget(parent), sight_(new LQSight(this)) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    connect(&player(), &LQPlayerService::playingChanged, this, &PlayingMarker::updateTimer);
    connect(sight_, &LQSight::changed, this, &PlayingMarker::updateTimer);
}

void PlayingMarker::updateTimer() {
    if (sight_->isSeen() && player().isPlaying())
        timer_.start(stepTime, this);
    else
        timer_.stop();
}

void PlayingMarker::timerEvent(QTimerEvent*) {
    ++step_;
    update();
}

void PlayingMarker::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 179));
    painter.drawRoundedRect(rect(), 2, 2);
    painter.setBrush(Qt::white);
    const QRect field(width() / 2 - 8, height() / 2 - 7, 17, 14);
    for (int bar = 0; bar < 4; ++bar) {
        const int tall = heights[size_t(step_ + bar * 5) % std::size(heights)];
        painter.drawRect(field.left() + bar * 5, field.bottom() + 1 - tall, 2, tall);
    }
}
