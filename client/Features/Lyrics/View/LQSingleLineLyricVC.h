#pragma once

#include "LQLyricItemView.h"
#include "Store/LQLyricDataSource.h"

// The line that is being sung, on one row. Follows the player by itself; the
// host gives it its size.
class LQSingleLineLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQSingleLineLyricVC(QWidget* parent = nullptr);

    LQLyricItemView* lyricItemView() const { return lyricItemView_; } // to choose its looks

private:
    void updateLoadStatus();
    bool showCurrentRow(); // false: none with words

    LQLyricItemView* lyricItemView_;
    LQLyricDataSource dataSource_;
};
