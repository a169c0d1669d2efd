#include "MainMenu.h"

#include "Widgets/Menu/LQSystemMenuView.h"

using namespace Qt::StringLiterals;

namespace {

QList<MenuItem*> makeItems(std::vector<MenuRow> rows, QWidget* window, QObject* owner) {
    QList<MenuItem*> items;
    for (MenuRow& row : rows)
        items << new MenuItem(std::move(row), window, owner);
    return items;
}

} // namespace

MainMenu::MainMenu(std::vector<MenuRow> rows, QWidget* window)
    : QObject(window), items_(makeItems(std::move(rows), window, this)), hotKeys_(items_) {}

void MainMenu::setWindow(QWidget* window) const {
    for (MenuItem* const item : items_)
        item->setWindow(window);
}

void MainMenu::popUp(const QPoint& globalPosition) const {
    LQMenu menu;
    for (const MenuItem* const item : items_) {
        const MenuRow& row = item->row();
        if (!row.title) {
            menu.addSeparator();
            continue;
        }
        auto* const action =
            LQSystemMenuView::itemWithTitle(row.title(), {}, &menu, [run = row.run] { run(u"mainmenu"_s); });
        static_cast<LQSystemMenuView*>(action->defaultWidget())->setKeys(item->keys());
        menu.addAction(action);
    }
    menu.exec(globalPosition);
}
