/*
 * Joins a line that advances by itself with a time label that rides along it. The line's
 * progressChanged moves the label, and the player's playingChanged starts or pauses the line.
 * During a drag the label leaves the line and follows the pointer; only the release turns its
 * place into a fraction for both the line and the player.
 */
#include "LQPlayerProgressBar.h"

#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/Song/ClockText.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Slider/LQProgressBar.h"
#include "Widgets/Style/LQStyle.h"

#include <QMouseEvent>

namespace {

constexpr QSize indicator(76, 20);

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

} // namespace

LQPlayerProgressBar::LQPlayerProgressBar(QWidget* parent)
    : QWidget(parent), progressBar_(new LQProgressBar(indicator.width())), indicatorView_(new LQLabel(this)) {
    progressBar_->setParent(this);
    // Line and label let the mouse through, so this widget gets the whole drag, wherever it
    // begins.
    progressBar_->setAttribute(Qt::WA_TransparentForMouseEvents);
    indicatorView_->setAttribute(Qt::WA_TransparentForMouseEvents);
    indicatorView_->setAlignment(Qt::AlignCenter);
    indicatorView_->setFont(LQStyle::currentStyle()->F10);
    indicatorView_->setTextColor(QColor(255, 255, 255, 179));
    indicatorView_->setBackgroundColor(QColor(0, 0, 0, 179));
    indicatorView_->resize(indicator);
    indicatorView_->raise();
    connect(progressBar_, &LQProgressBar::progressChanged, this, &LQPlayerProgressBar::showProgress);
    indicatorView_->hide();
    const auto follow = [this](bool plays) {
        plays ? progressBar_->start() : progressBar_->pause();
        if (plays)
            indicatorView_->show();
    };
    connect(&player(), &LQPlayerService::playingChanged, this, follow);
    // The signal tells only of later changes, so the present state is applied by hand.
    follow(player().isPlaying());
    showProgress();
}

double LQPlayerProgressBar::progress() const {
    return progressBar_->progress();
}

void LQPlayerProgressBar::update(double progress, double duration) {
    progressBar_->update(progress, duration);
    showProgress();
}

void LQPlayerProgressBar::showProgress() {
    const double total = progressBar_->duration();
    indicatorView_->setText(clockText(progress() * total) + u'/' + clockText(total));
    // The text goes on during a drag, but the place is the pointer's. Otherwise, at width 240 the
    // label has 240 - 76 = 164 to travel, and progress 0.5 puts it at 82.
    if (!mouseInDrag_)
        placeIndicator((width() - indicator.width()) * progress());
}

void LQPlayerProgressBar::placeIndicator(double left) {
    // Never below 0: std::clamp needs an upper bound that isn't under the lower one.
    const int end = std::max(0, width() - indicator.width());
    indicatorView_->move(std::clamp(qRound(left), 0, end), (height() - indicator.height()) / 2);
}

void LQPlayerProgressBar::resizeEvent(QResizeEvent*) {
    progressBar_->setGeometry(0, height() / 2 - 1, width(), 3);
    showProgress();
}

void LQPlayerProgressBar::mousePressEvent(QMouseEvent* event) {
    mouseInDrag_ = true;
    placeIndicator(event->position().x());
}

void LQPlayerProgressBar::mouseMoveEvent(QMouseEvent* event) {
    placeIndicator(event->position().x());
}

void LQPlayerProgressBar::mouseReleaseEvent(QMouseEvent* event) {
    placeIndicator(event->position().x());
    mouseInDrag_ = false;
    const int way = width() - indicator.width();
    const int now = qRound(way * progress());
    // No seek if the label ended where the progress has it anyway. The test of way also keeps the
    // division below from zero; with way 164, a label at 41 seeks to 0.25.
    if (way <= 0 || indicatorView_->x() == now)
        return;
    const double fraction = double(indicatorView_->x()) / way;
    progressBar_->update(fraction);
    player().seek(fraction);
}
