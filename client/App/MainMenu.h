#pragma once

#include <QKeySequence>
#include <QObject>

#include <functional>
#include <vector>

class QWidget;

// The application's menu: opened by the button above the sidebar, and usable by
// its keys from every window.
class MainMenu : public QObject {
    Q_OBJECT
public:
    struct Item {
        // Asked each time the menu opens; a null title separates groups.
        std::function<QString()> title;
        QKeySequence keys;
        // `source`: "mainmenu" or "key"
        std::function<void(const QString& source)> run;
        bool isThere = true; // the feature behind it
    };

    // The keys work as long as `window` exists.
    MainMenu(std::vector<Item> items, QWidget* window);

    void popUp(const QPoint& globalPosition) const;

private:
    const std::vector<Item> items_;
};
