/*
 * Declares a view with a size hint of 300 by 400 that keeps pointers to a switch, a segmented
 * control and three panels, two of them of one selections class, and that reacts to being shown
 * and to style changes.
 */
#pragma once

#include "Widgets/Base/LQView.h"

class LQLabel;
class LQPlayerSoundEffectSelectionsVC;
class LQSegmentedControl;
class ToggleSwitch;

// The listener's sound effects, for a popover. Each choice is heard at once.
class LQPlayerSoundEffectVC : public LQView {
    Q_OBJECT
public:
    explicit LQPlayerSoundEffectVC(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {300, 400}; }
    void viewDidChangeStyle() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void showSegment(int index);
    void switchOn();

    LQLabel* brandLabel_;
    ToggleSwitch* effectSwitch_;
    LQSegmentedControl* segmentedControl_;
    LQPlayerSoundEffectSelectionsVC* reverbVC_;
    LQPlayerSoundEffectSelectionsVC* eqVC_;
    QWidget* boostVC_;
};
