/*
 * Keeps one lyric row filled with the sentence for the playing time or, where there is none, with
 * a tip. The data source's signals lead to showCurrentRow or updateLoadStatus, and the latter
 * tries the former first when a lyric is loaded. Both write to the same item, so each sets text,
 * translation and percent together.
 */
#include "LQSingleLineLyricVC.h"

#include "LyricTips.h"
#include "Widgets/Base/LQSight.h"

#include <QStackedLayout>

LQSingleLineLyricVC::LQSingleLineLyricVC(QWidget* parent)
    : LQView(parent), lyricItemView_(new LQLyricItemView(this)) {
    setCornerRadius(4);
    (new QStackedLayout(this))->addWidget(lyricItemView_);
    lyricItemView_->setOpenedTranslate(true);
    lyricItemView_->setInOneLine(true);

    connect(&dataSource_, &LQLyricDataSource::tick, this, [this] {
        // The result is ignored here: at a sentence without words the last line stays, while
        // updateLoadStatus would put a tip in its place.
        if (dataSource_.sentenceForCurrTimestamp())
            showCurrentRow();
        else
            updateLoadStatus(); // the song begins again
    });
    connect(&dataSource_, &LQLyricDataSource::loadStatusChanged, this,
            &LQSingleLineLyricVC::updateLoadStatus);
    connect(new LQSight(this), &LQSight::changed, &dataSource_, &LQLyricDataSource::setWatched);
    dataSource_.bindMainPlayer();
}

bool LQSingleLineLyricVC::showCurrentRow() {
    // In a pause the line before stays.
    const Sentence* const row = dataSource_.sentenceForCurrTimestamp();
    if (!row || row->shownText().isEmpty())
        return false;
    lyricItemView_->setText(row->shownText());
    lyricItemView_->setTransText(row->transLrcText);
    lyricItemView_->setPercent(
        LQLyricDataHandler::percentForSentence(row, dataSource_.elapsedPlaybackTime()));
    return true;
}

void LQSingleLineLyricVC::updateLoadStatus() {
    const LQLyricDataSource::LoadStatus status = dataSource_.loadStatus();
    const bool isLoaded = status == LQLyricDataSource::Loaded;
    if (isLoaded && showCurrentRow())
        return;
    // A loaded lyric gets here only when no sentence with words fits the time: a timed one gives
    // the slogan, an untimed one the notice for one line.
    lyricItemView_->setText(status == LQLyricDataSource::Loading ? LyricTips::loading()
                            : !isLoaded                          ? LyricTips::forCurrentSong(true)
                            : dataSource_.isTimed()              ? LyricTips::slogan()
                                                                 : LyricTips::noLyric(true));
    lyricItemView_->setTransText({});
    lyricItemView_->setPercent({});
}
