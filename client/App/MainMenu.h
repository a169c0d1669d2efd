#pragma once

#include "Desktop/HotKeys/LQKeyEquivalentManager.h"

class QWidget;

// The application's menu: opened by the button above the sidebar, and usable by
// its keys from every window.
class MainMenu : public QObject {
    Q_OBJECT
public:
    // The keys work as long as `window` exists.
    MainMenu(std::vector<MenuRow> rows, QWidget* window);

    LQKeyEquivalentManager& hotKeys() { return hotKeys_; }
    void popUp(const QPoint& globalPosition) const;

private:
    const QList<MenuItem*> items_;
    LQKeyEquivalentManager hotKeys_;
};
