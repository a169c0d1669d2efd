#pragma once

#include <QWidget>

#include <initializer_list>
#include <utility>

// For a window that the desktop makes smaller than it may be: shows as many of the
// controls as there is room for, the most important first, and hides the others. Each
// comes with the width that it takes, its gap included. The result: what they take in all.
inline int LQShowWhatFits(int room, std::initializer_list<std::pair<QWidget*, int>> controls) {
    int taken = 0;
    bool fits = true;
    for (const auto& [control, width] : controls) {
        fits = fits && taken + width <= room;
        control->setVisible(fits);
        taken += fits ? width : 0;
    }
    return taken;
}
