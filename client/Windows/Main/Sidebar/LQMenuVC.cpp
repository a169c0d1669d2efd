#include "LQMenuVC.h"

#include "Base/Utils/LQURLUtils.h"
#include "LQGroupMenuCell.h"
#include "LQMenuItemCell.h"
#include "LQMenuViewModel.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindowControlView.h"

#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>

namespace {

constexpr int listTop = 38;
constexpr int listBottom = 8; // below the last row

} // namespace

LQMenuVC::LQMenuVC(LQMenuViewModel& model, QWidget* parent)
    : LQView(parent), model(model), windowControlView(new LQWindowControlView(this)),
      mainMenuButton(new LQAccessoryButton(QStringLiteral("ic-menu"), this)),
      scrollView(new QScrollArea(this)), rows(new LQView) {
    auto* const menuButton = static_cast<LQAccessoryButton*>(mainMenuButton);
    menuButton->setAccessibleName(QStringLiteral("主菜单"));
    menuButton->setToolTip(QStringLiteral("主菜单"));
    connect(menuButton, &LQButton::clicked, this, [this] {
        emit mainMenuRequested(mainMenuButton->mapToGlobal(QPoint(0, mainMenuButton->height() + 4)));
    });

    scrollView->setWidget(rows);
    scrollView->setFrameShape(QFrame::NoFrame);
    scrollView->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollView->setFocusPolicy(Qt::NoFocus);
    for (QWidget* const view : {static_cast<QWidget*>(scrollView), scrollView->viewport(), rows}) {
        view->setAutoFillBackground(false);
        view->setAttribute(Qt::WA_NoSystemBackground);
    }
    new LQScroller(scrollView);
    connect(scrollView->verticalScrollBar(), &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));

    connect(&model, &LQMenuViewModel::menusChanged, this, &LQMenuVC::reloadData);
    connect(&model, &LQMenuViewModel::menuChanged, this, &LQMenuVC::rebind);
    reloadData();
}

void LQMenuVC::viewDidChangeStyle() {
    update();
}

QWidget* LQMenuVC::makeEntry() {
    auto* const cell = new LQMenuItemCell(rows);
    connect(cell, &LQMenuItemCell::clicked, this, [this, cell] {
        const QUrl page = cell->menuItem()->actionURL;
        const int index = model.canSelectMenu(page);
        if (index >= 0)
            emit tabRequested(index, LQURLUtils::parameters(page).contains(QStringLiteral("_login")));
    });
    connect(cell, &LQMenuItemCell::doubleClicked, this, [this, cell] {
        if (!cell->menuItem()->value.isEmpty())
            emit playCollectRequested(cell->menuItem()->value, {});
    });
    connect(cell, &LQMenuItemCell::playCollect, this, [this](const auto& menu) {
        emit playCollectRequested(menu->value, QStringLiteral("RepeatAll"));
    });
    connect(cell, &LQMenuItemCell::updateCollect, this, [this](const auto& menu) {
        emit openRequested(LQMenuViewModel::songCollectEditURL(menu->value));
    });
    connect(cell, &LQMenuItemCell::deleteCollect, &model,
            [this](const auto& menu) { model.deleteCollect(menu->value); });
    connect(cell, &LQMenuItemCell::unFavoriteCollect, &model,
            [this](const auto& menu) { model.unFavCollect(menu->value); });
    return cell;
}

QWidget* LQMenuVC::makeHeading() {
    auto* const cell = new LQGroupMenuCell(rows);
    connect(cell, &LQGroupMenuCell::expandToggled, &model, &LQMenuViewModel::setExpand);
    connect(cell, &LQGroupMenuCell::createListTapped, this,
            [this] { emit openRequested(LQMenuViewModel::songCollectEditURL()); });
    connect(cell, &LQGroupMenuCell::refreshTapped, &model, [this](LQGroupMenuItem::BusinessType group) {
        if (group == LQGroupMenuItem::MySongLists)
            model.syncMyListFromServer();
        else
            model.syncMyFavListFromServer();
    });
    return cell;
}

void LQMenuVC::rebind(int index) {
    const LQMenuItemPtr& menu = model.allMenus()[size_t(index)];
    if (auto* const entry = qobject_cast<LQMenuItemCell*>(menuViews[size_t(index)]))
        entry->bindData(menu);
    else if (auto* const heading = qobject_cast<LQGroupMenuCell*>(menuViews[size_t(index)]))
        heading->bindData(menu);
}

void LQMenuVC::reloadData() {
    const auto& menus = model.allMenus();
    // A row may have asked for this itself and is still at work.
    for (size_t i = menus.size(); i < menuViews.size(); ++i) {
        menuViews[i]->hide();
        menuViews[i]->deleteLater();
    }
    menuViews.resize(menus.size());
    int top = 0;
    for (size_t i = 0; i < menus.size(); ++i) {
        QWidget*& view = menuViews[i];
        const bool entry = menus[i]->type == LQMenuItem::Entry;
        if (view && entry != (qobject_cast<LQMenuItemCell*>(view) != nullptr)) {
            view->hide();
            view->deleteLater();
            view = nullptr;
        }
        if (!view)
            view = entry ? makeEntry() : makeHeading();
        rebind(int(i));
        view->setGeometry(0, top, sidebarWidth, view->sizeHint().height());
        view->show();
        top += view->height();
    }
    rows->resize(sidebarWidth, top + listBottom);
}

void LQMenuVC::paintEvent(QPaintEvent*) {
    // Rows that go on above end at a line, not in nothing.
    if (scrollView->verticalScrollBar()->value() > 0)
        QPainter(this).fillRect(0, listTop - 1, width(), 1, LQStyle::currentStyle()->CL1);
}

void LQMenuVC::resizeEvent(QResizeEvent*) {
    windowControlView->setGeometry(16, 10, 56, 16);
    mainMenuButton->setGeometry(width() - 16 - 24, 6, 24, 24);
    scrollView->setGeometry(0, listTop, width(), height() - listTop);
}
