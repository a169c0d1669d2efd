#pragma once

#include "LQLyricListView.h"
#include "Store/LQLyricDataSource.h"

// The playing song's whole lyric, or why there is none.
class LQMultiLineLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQMultiLineLyricVC(QWidget* parent = nullptr);

    LQLyricListView* lyricView() const { return lyricView_; }
    void setStyle(const LQLyricListView::Style& style);

private:
    void updateLoadStatus();

    LQLyricListView* lyricView_;
    LQLabel* tipsLabel_;
    LQLyricDataSource dataSource_;
};
