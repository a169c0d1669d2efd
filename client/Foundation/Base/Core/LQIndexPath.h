#pragma once

#include <QMetaType>
#include <compare>

// A place in a sectioned list. Row -1 is a section's header, -2 its footer.
struct LQIndexPath {
    int section = 0;
    int row = 0;

    friend auto operator<=>(const LQIndexPath&, const LQIndexPath&) = default;
};
Q_DECLARE_METATYPE(LQIndexPath)
