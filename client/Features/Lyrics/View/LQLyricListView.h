#pragma once

#include "Document/FormattedLyric.h"
#include "Widgets/Base/LQView.h"

class LQLabel;
class LQTableView;

// A whole lyric, with the row that is being sung in the middle. A plain text is
// one row that scrolls.
class LQLyricListView : public LQView {
    Q_OBJECT
public:
    struct Style {
        QColor normalColor;
        QColor playingNormalColor;    // of the current row, before it is sung
        QColor playingHighlightColor; // and after
        QFont font;
        std::optional<QFont> playingNormalFont = {}; // of the current row; none: the others'
        std::optional<QFont> playingHighlightFont = {};
        uint textAlignment = 0; // LyricAlignment
    };

    explicit LQLyricListView(QWidget* parent = nullptr);

    void setStyle(const Style& style);
    void setLyricData(const LyricPtr& lyric); // null: says that there is none
    // Marks the row of that time. When it is another one than before, it moves to the middle.
    void seekTimestamp(double ms);
    // Back to it, after the listener has moved the list.
    void scrollToCurrentRow(bool animated);

    qsizetype currPlayingRowIndex() const { return currentRow_; } // -1: none

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    class Cell;

    void reload();
    void styleRow(Cell& cell, qsizetype row) const;
    Cell* cellOf(qsizetype row) const;

    LQTableView* table_;
    LQLabel* noDataLabel_;
    Style style_;
    FormattedLyric formatted_;
    bool isTimed_ = false;
    double timestamp_ = 0; // ms
    qsizetype currentRow_ = -1;
};
