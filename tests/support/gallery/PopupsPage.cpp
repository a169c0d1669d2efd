#include "Gallery.h"

#include "View/Base/LQView.h"
#include "View/Button/LQStyledButtons.h"
#include "View/Guide/LQGuidePopover.h"
#include "View/Label/LQStyledLabels.h"
#include "View/Menu/LQSystemMenuView.h"

#include <QGridLayout>
#include <QPainter>
#include <QTimer>

namespace {

// Shows in the page what lives in a window of its own.
class Snapshot : public QWidget, public LQStyledView {
public:
    explicit Snapshot(QWidget* popup) : popup(popup) { setMinimumSize(popup->sizeHint().expandedTo({1, 1})); }
    void viewDidChangeStyle() override { QTimer::singleShot(50, this, qOverload<>(&QWidget::update)); }

protected:
    void paintEvent(QPaintEvent*) override {
        const QPixmap picture = popup->grab();
        setMinimumSize(picture.deviceIndependentSize().toSize());
        QPainter(this).drawPixmap(0, 0, picture);
    }

private:
    QWidget* popup;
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
        menu->actions()[1]->setEnabled(false);
    }
    // As if the pointer were on the first row.
    for (QAction* const action : menu->actions())
        if (auto* const item = qobject_cast<QWidgetAction*>(action))
            static_cast<LQMenuRow*>(item->defaultWidget())->refresh(*action, action == menu->actions()[0]);
    return menu;
}

QWidget* makePage() {
    auto* const page = new QWidget;
    auto* const grid = new QGridLayout(page);
    grid->setSpacing(32);
    grid->addWidget(new Snapshot(makeMenu(false, page)), 0, 0);
    grid->addWidget(new Snapshot(makeMenu(true, page)), 0, 1);

    auto* const button = new LQSecondaryButton("Anchor");
    grid->addWidget(button, 1, 0, Qt::AlignLeft | Qt::AlignTop);
    auto* const popover = new LQPopover;
    QObject::connect(page, &QObject::destroyed, popover, &QObject::deleteLater);
    auto* const text = new LQPrimaryLabel("  A popover 弹出窗口");
    text->setFixedSize(220, 90);
    popover->setContentView(text);
    auto* const guide = new LQGuidePopover("7.0.6", "gallery");
    QObject::connect(page, &QObject::destroyed, guide, &QObject::deleteLater);
    guide->setTips("设置在这里哦~");
    grid->addWidget(new Snapshot(popover), 2, 0);
    grid->addWidget(new Snapshot(guide), 2, 1);
    QTimer::singleShot(50, button, [=] {
        popover->showRelativeToRect(button->rect(), button, Qt::BottomEdge);
        guide->showRelativeToRect(button->rect(), button, Qt::RightEdge);
    });
    page->setMinimumSize(620, 460);
    return page;
}

const GalleryPage page("popups", makePage);

} // namespace
