#pragma once

#include <QStringList>

#include <memory>

class LQNavigationVC;
class QWidget;

// The controls of a bar beside the keyboard, for desktops that have one: which
// there are, in their order, and a button for each. "space" fills what is left.
struct LQTouchBar {
    QStringList defaultItems;
    QStringList requiredItems; // the user can't take these out
    QStringList allowedItems;  // these can be added; neither: the bar can't be changed
};

namespace LQTouchBarMaker {

inline const QString space = QStringLiteral("space");

LQTouchBar makeDefaultTouchBar();
LQTouchBar makeControlTouchBar(); // playing only
LQTouchBar makeMiniTouchBar();
LQTouchBar makePlaylistTouchBar(bool immersivePlayerPresented);

// A plain button for an unknown identifier. Its tool tip names it in lists of
// controls. History buttons go by the bar's own.
std::unique_ptr<QWidget> makeItemForIdentifier(const QString& identifier, LQNavigationVC& history);

} // namespace LQTouchBarMaker
