/*
 * Switches between a lyric list and a label with a tip, according to the load status of its own
 * data source. Ticks go straight to the list; a change of status goes through updateLoadStatus,
 * which fills the list or words the tip and brings one of the two to the front. LQSight's signal
 * tells the data source whether it is watched.
 */
#include "LQMultiLineLyricVC.h"

#include "LyricTips.h"
#include "Widgets/Base/LQSight.h"
#include "Widgets/Label/LQLabel.h"

#include <QStackedLayout>

LQMultiLineLyricVC::LQMultiLineLyricVC(QWidget* parent)
    : LQView(parent), lyricView_(new LQLyricListView(this)), tipsLabel_(new LQLabel(this)) {
    tipsLabel_->setAlignment(Qt::AlignCenter);
    auto* const layout = new QStackedLayout(this);
    layout->addWidget(lyricView_);
    layout->addWidget(tipsLabel_);

    connect(&dataSource_, &LQLyricDataSource::tick, lyricView_, &LQLyricListView::seekTimestamp);
    connect(&dataSource_, &LQLyricDataSource::loadStatusChanged, this, &LQMultiLineLyricVC::updateLoadStatus);
    connect(new LQSight(this), &LQSight::changed, &dataSource_, &LQLyricDataSource::setWatched);
    dataSource_.bindMainPlayer();
}

void LQMultiLineLyricVC::setStyle(const LQLyricListView::Style& style) {
    lyricView_->setStyle(style);
    tipsLabel_->setFont(style.font);
    tipsLabel_->setTextColor(style.normalColor);
}

void LQMultiLineLyricVC::updateLoadStatus() {
    const LQLyricDataSource::LoadStatus status = dataSource_.loadStatus();
    auto* const shown = static_cast<QStackedLayout*>(layout());
    if (status == LQLyricDataSource::Loaded) {
        // setLyricData forgets the current row, so the seek has to follow it; the other way round
        // the list would stand at the beginning until the next tick.
        lyricView_->setLyricData(dataSource_.lyricData());
        lyricView_->seekTimestamp(dataSource_.elapsedPlaybackTime());
        shown->setCurrentWidget(lyricView_);
        return;
    }
    tipsLabel_->setText(status == LQLyricDataSource::Loading ? LyricTips::loading()
                                                             : LyricTips::forCurrentSong(false));
    shown->setCurrentWidget(tipsLabel_);
}
