/*
 * Shows a lyric as a table with one cell per sentence and marks the row that fits the playing
 * time. setLyricData fills formatted_, from which the table's callbacks take row count, heights
 * and texts; seekTimestamp then moves currentRow_ and touches just the cells concerned. styleRow
 * turns formatted_, style_, currentRow_ and timestamp_ into a cell's looks, so these have to be up
 * to date before it runs or the table reloads.
 */
#include "LQLyricListView.h"

#include "Document/LQLyricDataHandler.h"
#include "LQLyricItemView.h"
#include "LyricFont.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Section/LQTableView.h"

#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

constexpr double rowPadding = 7.5;
const QString cellIdentifier = u"lyricCell"_s;

constexpr int fadeLength = 48; // about a row, so that none is seen cut

// Text fades out towards an end of the list behind which there is more.
class Row : public LQLyricItemView {
public:
    Row(QWidget* cell, const QAbstractScrollArea& list) : LQLyricItemView(cell), list_(list) {}

protected:
    // The gradient is laid in the row's own coordinates but spans the whole viewport, so
    // neighbouring rows fade as one. In a viewport 400 high, scrolled to 100 of 1000, above and
    // below are both 48. A row 38 high at y 200 has top -200 and bottom 200, lies clear of both
    // ends and gets the plain colour; one at y 10 has top -10, and -10 + 48 > 0, so it gets inner
    // stops at 0.12 and 0.88.
    QPen ink(const QColor& color) const override {
        const QScrollBar& place = *list_.verticalScrollBar();
        // At most half the viewport, so that the two inner stops can't cross.
        const int longest = std::min(fadeLength, list_.viewport()->height() / 2);
        // With the list at its beginning this is 0 and the top doesn't fade; the same holds for
        // below at the end.
        const int above = std::min(longest, place.value());
        const int below = std::min(longest, place.maximum() - place.value());
        const int top = mapFrom(list_.viewport(), QPoint()).y();
        const int bottom = top + list_.viewport()->height();
        if (top + above <= 0 && bottom - below >= height())
            return color;
        QColor gone = color;
        gone.setAlpha(0);
        QLinearGradient fade(0, top, 0, bottom);
        const double length = bottom - top;
        fade.setColorAt(0, above > 0 ? gone : color);
        fade.setColorAt(above / length, color);
        fade.setColorAt(1 - below / length, color);
        fade.setColorAt(1, below > 0 ? gone : color);
        return QPen(fade, 1);
    }

private:
    const QAbstractScrollArea& list_;
};

} // namespace

class LQLyricListView::Cell : public LQTableViewCell {
public:
    // The cast is unchecked: the table has to create its cells as children of its viewport, whose
    // parent is the table.
    explicit Cell(QWidget* parent)
        : LQTableViewCell(parent),
          item(new Row(this, *static_cast<const QAbstractScrollArea*>(parent->parentWidget()))) {
        item->setOpenedTranslate(true);
    }

    LQLyricItemView* const item;

protected:
    void layoutSubviews() override {
        LQTableViewCell::layoutSubviews();
        item->setGeometry(rect().adjusted(0, 1, 0, -1));
    }
};

LQLyricListView::LQLyricListView(QWidget* parent)
    : LQView(parent), table_(new LQTableView(this)),
      noDataLabel_(new LQLabel(u"无歌词"_s, this)), style_{.normalColor = Qt::lightGray,
                                                           .playingNormalColor = QColor(0x4A4A4A),
                                                           .playingHighlightColor = QColor(0xFF410F),
                                                           .font = LyricFont::named(u"PingVaroSC-Regular"_s,
                                                                                    16)} {
    noDataLabel_->setAlignment(Qt::AlignCenter);
    noDataLabel_->hide();
    table_->setBackgroundColor(Qt::transparent);
    table_->setShowsVerticalScrollIndicator(false);
    table_->setFocusPolicy(Qt::NoFocus); // there is nothing to choose
    table_->registerCell<Cell>(cellIdentifier);
    table_->setDataSource(this, {.numberOfRowsInSection = [this](int) { return int(formatted_.rows.size()); },
                                 .cellForRowAtIndexPath =
                                     [this](const LQIndexPath& path) {
                                         auto* const cell = static_cast<Cell*>(
                                             table_->dequeueReusableCellWithIdentifier(cellIdentifier));
                                         styleRow(*cell, path.row);
                                         return cell;
                                     }});
    table_->setDelegate(this, {.heightForRowAtIndexPath =
                                   [this](const LQIndexPath& path) {
                                       // Measured with the ordinary font for the current row too,
                                       // so heights don't change as the song moves on. They do
                                       // depend on width() and style_, hence the reload in
                                       // resizeEvent and setStyle.
                                       const Sentence& row = formatted_.rows[path.row];
                                       return LQLyricItemView::heightForPreferredWidth(
                                           width(), rowPadding, row.shownText(), row.transLrcText,
                                           style_.font);
                                   },
                               .shouldSelectRowAtIndexPath = [](const LQIndexPath&) { return false; }});
}

void LQLyricListView::setStyle(const Style& style) {
    style_ = style;
    noDataLabel_->setTextColor(style.normalColor);
    noDataLabel_->setFont(style.font);
    reload();
}

void LQLyricListView::setLyricData(const LyricPtr& lyric) {
    // False for null as well as for plain text; seekTimestamp and scrollToCurrentRow then leave
    // the list alone.
    isTimed_ = lyric && lyric->lrcType != LyricTypeTxt;
    if (isTimed_)
        formatted_ = FormattedLyric::format(*lyric);
    else if (lyric)
        formatted_.rows = {{.text = u"\n文本歌词:\n\n%1\n"_s.arg(lyric->allText)}};
    else
        formatted_ = {};
    // With no current row, the next seekTimestamp finds -1 before it and jumps to its row instead
    // of gliding there.
    currentRow_ = -1;
    table_->setVisible(!formatted_.rows.isEmpty());
    noDataLabel_->setVisible(formatted_.rows.isEmpty());
    table_->reloadData();
    table_->scrollToRowAtIndexPath({0, 0}, LQTableViewScrollPosition::Top, false);
}

void LQLyricListView::reload() {
    table_->reloadData();
    scrollToCurrentRow(false);
}

void LQLyricListView::seekTimestamp(double ms) {
    timestamp_ = ms;
    if (!isTimed_)
        return;
    // currentRow_ changes before anything is restyled, because styleRow compares with it: going
    // from 3 to 4, row 3 now gets the normal looks and row 4 the playing ones. A result of -1
    // clears the old row and takes the list back to row 0.
    const qsizetype before = std::exchange(currentRow_, formatted_.highlightRow(qint64(ms)));
    if (currentRow_ != before) {
        if (Cell* const cell = cellOf(before))
            styleRow(*cell, before);
        // A new lyric is just there, at its place; from then on it glides.
        scrollToCurrentRow(before >= 0);
        if (Cell* const cell = cellOf(currentRow_))
            styleRow(*cell, currentRow_);
    } else if (Cell* const cell = cellOf(currentRow_)) {
        // Within the same row only the percent is new, so fonts, colours and texts stay as they
        // are.
        cell->item->setPercent(
            LQLyricDataHandler::percentForSentence(formatted_.sentence(currentRow_), timestamp_));
    }
}

void LQLyricListView::scrollToCurrentRow(bool animated) {
    // Before the first line, the beginning. A text without times stays where the listener reads.
    if (isTimed_)
        table_->scrollToRowAtIndexPath({0, int(std::max<qsizetype>(currentRow_, 0))},
                                       LQTableViewScrollPosition::Middle, animated);
}

// Fonts, colours and percent are set in both cases, current or not, since a reused cell still has
// the looks of the row it showed last.
void LQLyricListView::styleRow(Cell& cell, qsizetype row) const {
    const Sentence& sentence = formatted_.rows[row];
    const bool isCurrent = row == currentRow_;
    LQLyricItemView& item = *cell.item;
    item.setTextFont(isCurrent ? style_.playingNormalFont.value_or(style_.font) : style_.font);
    item.setHighlightFont(isCurrent ? style_.playingHighlightFont : std::nullopt);
    item.setTextAlignment(style_.textAlignment);
    item.setTextColor(isCurrent ? style_.playingNormalColor : style_.normalColor);
    item.setHighlightColor(style_.playingHighlightColor);
    item.setText(sentence.shownText());
    item.setTransText(sentence.transLrcText);
    item.setPercent(isCurrent ? LQLyricDataHandler::percentForSentence(&sentence, timestamp_)
                              : LyricPercent{0, 0});
}

// Null for row -1, so seekTimestamp can pass the row from before without asking whether there was
// one.
LQLyricListView::Cell* LQLyricListView::cellOf(qsizetype row) const {
    return row < 0 ? nullptr : static_cast<Cell*>(table_->cellForIndexPath({0, int(row)}));
}

void LQLyricListView::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    table_->setGeometry(rect());
    noDataLabel_->setGeometry(rect());
    reload();
}

void LQLyricListView::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    scrollToCurrentRow(false); // until now the table hadn't heard of its size
}
