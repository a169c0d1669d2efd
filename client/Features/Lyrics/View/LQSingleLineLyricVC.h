#pragma once

#include "Widgets/Base/LQView.h"

// The line that is being sung, on one row. Follows the player by itself; the
// host gives it its size.
class LQSingleLineLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQSingleLineLyricVC(QWidget* parent = nullptr);
};
