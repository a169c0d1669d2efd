#include "MainMenu.h"

#include "Widgets/Menu/LQSystemMenuView.h"

#include <QShortcut>

using namespace Qt::StringLiterals;

MainMenu::MainMenu(std::vector<Item> menuItems, QWidget* window)
    : QObject(window), items_(std::move(menuItems)) {
    for (const Item& item : items_) {
        if (item.keys.isEmpty())
            continue;
        auto* const shortcut = new QShortcut(item.keys, window);
        shortcut->setContext(Qt::ApplicationShortcut);
        connect(shortcut, &QShortcut::activated, this, [run = item.run] { run(u"key"_s); });
    }
}

void MainMenu::popUp(const QPoint& globalPosition) const {
    LQMenu menu;
    for (const Item& item : items_) {
        if (!item.title) {
            menu.addSeparator();
            continue;
        }
        auto* const action = LQSystemMenuView::itemWithTitle(item.title(), {}, &menu,
                                                             [run = item.run] { run(u"mainmenu"_s); });
        static_cast<LQSystemMenuView*>(action->defaultWidget())->setKeys(item.keys);
        menu.addAction(action);
    }
    menu.exec(globalPosition);
}
