#pragma once

#include "Widgets/Base/LQView.h"

// The playing song's lyric as the full-screen player shows it: large, light on
// dark in either style. Follows the player by itself; the host gives it its size.
class LQFullScreenLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQFullScreenLyricVC(QWidget* parent = nullptr);
};
