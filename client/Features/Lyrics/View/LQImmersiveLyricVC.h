#pragma once

#include "Widgets/Base/LQView.h"

class LQMultiLineLyricVC;

// The playing song's lyric as the immersive player shows it, in the current
// style's colours. Follows the player by itself; the host gives it its size.
class LQImmersiveLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQImmersiveLyricVC(QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

private:
    LQMultiLineLyricVC* lyric_;
};
