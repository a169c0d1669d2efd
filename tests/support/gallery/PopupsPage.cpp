/*
 * Builds a gallery page of menus and popovers, which are windows of their own and so would be
 * missing from a picture of the page. Each is wrapped in a widget that grabs the popup and paints
 * the result in the page. Menus are grabbed without being opened, while popovers are first shown
 * beside a common anchor button.
 */
#include "GalleryPage.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Guide/LQGuidePopover.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Menu/LQSystemMenuView.h"

#include <QCoreApplication>
#include <QPainter>
#include <QTimer>
#include <QUuid>

namespace {

// Shows in the page what lives in a window of its own.
class Snapshot : public QWidget, public LQStyledView {
public:
    explicit Snapshot(QWidget* popup, std::function<void()> open = {}) : popup(popup), open(std::move(open)) {
        // A popup without a size hint reports -1 by -1, which becomes 1 by 1 here.
        setMinimumSize(popup->sizeHint().expandedTo({1, 1}));
    }
    // The delay gives the popup time to restyle itself before it is grabbed again.
    void viewDidChangeStyle() override { QTimer::singleShot(50, this, qOverload<>(&QWidget::update)); }

protected:
    // Runs at each showing, so `open` is called again when the page is hidden and shown once more.
    void showEvent(QShowEvent*) override {
        if (open)
            QTimer::singleShot(20, this, open);
    }
    void paintEvent(QPaintEvent*) override {
        // Grabbed before the painter starts on this widget, so the two paintings don't overlap.
        const QPixmap picture = popup->grab();
        QPainter(this).drawPixmap(0, 0, picture);
    }

private:
    QWidget* popup;
    std::function<void()> open;
};

LQMenu* makeMenu(bool dropDown, QWidget* parent) {
    auto* const menu = new LQMenu(parent);
    if (dropDown) {
        for (const char* title : {"中国 +86", "Deutschland +49", "Norge +47"}) {
            auto* const item = new QWidgetAction(menu);
            item->setDefaultWidget(new LQPopUpMenuItemView(title));
            item->setCheckable(true);
            menu->addAction(item);
        }
        menu->actions()[1]->setChecked(true);
    } else {
        auto* const more = new LQMenu(menu);
        const auto add = [&](const char* title, const char* icon, QMenu* submenu = nullptr) {
            menu->addAction(LQSystemMenuView::itemWithTitle(title, icon, menu, {}, submenu));
        };
        add("下一首播放", "ic-refresh");
        add("Remove from the queue", "ic-trash");
        menu->addSeparator();
        add("收藏到 Add to", "", more);
        add("A title that is far too long for any menu there is", "ic-clear");
        // Actions keep the order in which they were added, so this is the "Remove" row. The
        // separator counts as an action too, at index 2, but is no QWidgetAction and is skipped
        // below.
        menu->actions()[1]->setEnabled(false);
    }
    // As if the pointer were on the first row.
    for (QAction* const action : menu->actions())
        if (auto* const item = qobject_cast<QWidgetAction*>(action))
            static_cast<LQMenuRow*>(item->defaultWidget())->refresh(*action, action == menu->actions()[0]);
    return menu;
}

// Opened beside the button and shown again in the page.
template <class Popover>
Snapshot* opened(Popover* popover, QWidget* button, Qt::Edge edge) {
    // The popover has no parent, so its life is tied to the button's here.
    QObject::connect(button, &QObject::destroyed, popover, &QObject::deleteLater);
    return new Snapshot(popover, [=] { popover->showRelativeToRect(button->rect(), button, edge); });
}

const GalleryPage popups("popups", [](GalleryRows& rows) {
    auto* const button = new LQSecondaryButton("Anchor");
    rows.add("Menus", {new Snapshot(makeMenu(false, button)), new Snapshot(makeMenu(true, button))});
    rows.add("Popovers", {button});
    auto* const popover = new LQPopover;
    popover->setContentView(sized(220, 90, new LQPrimaryLabel("  A popover 弹出窗口")));
    // A new UUID for each guide, so the value can't match one from an earlier run.
    auto* const guide =
        new LQGuidePopover(QCoreApplication::applicationVersion(), QUuid::createUuid().toString());
    guide->setTips("设置在这里哦~");
    rows.add("below and beside", {sized(250, 114, opened(popover, button, Qt::BottomEdge)),
                                  sized(160, 60, opened(guide, button, Qt::RightEdge))});
});

} // namespace
