#include "MainMenu.h"

#include "Widgets/Menu/LQSystemMenuView.h"

#include <QShortcut>

MainMenu::MainMenu(std::vector<Item> menuItems, QWidget* window)
    : QObject(window), items(std::move(menuItems)) {
    for (const Item& item : items) {
        if (item.keys.isEmpty())
            continue;
        auto* const shortcut = new QShortcut(item.keys, window);
        shortcut->setContext(Qt::ApplicationShortcut);
        connect(shortcut, &QShortcut::activated, this, [run = item.run] { run(QStringLiteral("key")); });
    }
}

void MainMenu::popUp(const QPoint& globalPosition) const {
    LQMenu menu;
    for (const Item& item : items) {
        if (!item.title) {
            menu.addSeparator();
            continue;
        }
        auto* const action = LQSystemMenuView::itemWithTitle(
            item.title(), {}, &menu, [run = item.run] { run(QStringLiteral("mainmenu")); });
        static_cast<LQSystemMenuView*>(action->defaultWidget())->setKeys(item.keys);
        menu.addAction(action);
    }
    menu.exec(globalPosition);
}
