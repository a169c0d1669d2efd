#pragma once

#include "Desktop/HotKeys/LQKeyEquivalentManager.h"

class QWidget;

// The application's menu: opened by the button above the sidebar, and usable by
// its keys from every window.
class MainMenu : public QObject {
    Q_OBJECT
public:
    MainMenu(std::vector<MenuRow> rows, QWidget* window);
    void setWindow(QWidget* window) const; // see MenuItem

    LQKeyEquivalentManager& hotKeys() { return hotKeys_; }
    void popUp(const QPoint& globalPosition) const;

private:
    const QList<MenuItem*> items_;
    LQKeyEquivalentManager hotKeys_;
};
