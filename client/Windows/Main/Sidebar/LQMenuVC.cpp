/*
 * Lays out the sidebar: window buttons on top, and below them a scrolling column with one view for
 * each row of the model. When the model's list changes, reloadData matches the views to it by
 * position and reuses those of the right kind; a change of one row goes through rebind. Clicks
 * travel the other way, either as signals for the owner or as calls on the model, which then
 * reports back. The views must stay in step with the model's list, since one index serves both. In
 * the narrow form the rows keep their width and are cut off.
 */
#include "LQMenuVC.h"

#include "Base/Utils/LQURLUtils.h"
#include "LQGroupMenuCell.h"
#include "LQMenuItemCell.h"
#include "LQMenuViewModel.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindowControlView.h"

#include <QAbstractButton>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

constexpr int listTop = 38;
constexpr int listBottom = 8; // below the last row

} // namespace

LQMenuVC::LQMenuVC(LQMenuViewModel& model, QWidget* parent)
    : LQView(parent), model_(model), windowControlView_(new LQWindowControlView(this)),
      mainMenuButton_(new LQAccessoryButton(u"ic-menu"_s, this)), scrollView_(new QScrollArea(this)),
      rows_(new LQView) {
    auto* const menuButton = static_cast<LQAccessoryButton*>(mainMenuButton_);
    menuButton->setAccessibleName(u"主菜单"_s);
    menuButton->setToolTip(u"主菜单"_s);
    connect(menuButton, &LQButton::clicked, this, [this] {
        emit mainMenuRequested(mainMenuButton_->mapToGlobal(QPoint(0, mainMenuButton_->height() + 4)));
    });

    // The scroll area takes ownership of rows_, which was made without a parent.
    scrollView_->setWidget(rows_);
    scrollView_->setFrameShape(QFrame::NoFrame);
    scrollView_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollView_->setFocusPolicy(Qt::NoFocus);
    // Lets the sidebar's own ground show through. This has to follow setWidget(), which turns
    // autoFillBackground on for the widget it is given.
    for (QWidget* const view : {static_cast<QWidget*>(scrollView_), scrollView_->viewport(), rows_}) {
        view->setAutoFillBackground(false);
        view->setAttribute(Qt::WA_NoSystemBackground);
    }
    new LQScroller(scrollView_);
    // The line above the rows depends on the scroll position, and scrolling by itself repaints the
    // rows but not this view.
    connect(scrollView_->verticalScrollBar(), &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));

    connect(&model, &LQMenuViewModel::menusChanged, this, &LQMenuVC::reloadData);
    connect(&model, &LQMenuViewModel::menuChanged, this, &LQMenuVC::rebind);
    // The model filled its list before anyone could be connected to it, so the first load is done
    // by hand.
    reloadData();
}

void LQMenuVC::viewDidChangeStyle() {
    update();
}

QWidget* LQMenuVC::makeEntry() {
    auto* const cell = new LQMenuItemCell(rows_);
    // The item is read at the click, not captured, because reloadData may bind this cell to
    // another row later. The page is looked up by address, and -1 means the list no longer has it.
    connect(cell, &LQMenuItemCell::clicked, this, [this, cell] {
        const QUrl page = cell->menuItem()->actionURL;
        const int index = model_.canSelectMenu(page);
        if (index >= 0)
            emit tabRequested(index, LQURLUtils::parameters(page).contains(u"_login"_s));
    });
    // Fixed entries have no value and do nothing here. The empty mode differs from the context
    // menu's play, which asks for RepeatAll.
    connect(cell, &LQMenuItemCell::doubleClicked, this, [this, cell] {
        if (!cell->menuItem()->value.isEmpty())
            emit playCollectRequested(cell->menuItem()->value, {});
    });
    connect(cell, &LQMenuItemCell::playCollect, this,
            [this](const auto& menu) { emit playCollectRequested(menu->value, u"RepeatAll"_s); });
    connect(cell, &LQMenuItemCell::updateCollect, this, [this](const auto& menu) {
        emit openRequested(LQMenuViewModel::songCollectEditURL(menu->value));
    });
    connect(cell, &LQMenuItemCell::deleteCollect, &model_,
            [this](const auto& menu) { model_.deleteCollect(menu->value); });
    connect(cell, &LQMenuItemCell::unFavoriteCollect, &model_,
            [this](const auto& menu) { model_.unFavCollect(menu->value); });
    return cell;
}

QWidget* LQMenuVC::makeHeading() {
    auto* const cell = new LQGroupMenuCell(rows_);
    connect(cell, &LQGroupMenuCell::expandToggled, &model_, &LQMenuViewModel::setExpand);
    connect(cell, &LQGroupMenuCell::createListTapped, this,
            [this] { emit openRequested(LQMenuViewModel::songCollectEditURL()); });
    // Just the headings of song lists offer a refresh, so what is not the user's own group is the
    // favourites.
    connect(cell, &LQGroupMenuCell::refreshTapped, &model_, [this](LQGroupMenuItem::BusinessType group) {
        if (group == LQGroupMenuItem::MySongLists)
            model_.syncMyListFromServer();
        else
            model_.syncMyFavListFromServer();
    });
    return cell;
}

void LQMenuVC::rebind(int index) {
    const LQMenuItemPtr& menu = model_.allMenus()[size_t(index)];
    if (auto* const entry = qobject_cast<LQMenuItemCell*>(menuViews_[size_t(index)]))
        entry->bindData(menu);
    else if (auto* const heading = qobject_cast<LQGroupMenuCell*>(menuViews_[size_t(index)]))
        heading->bindData(menu);
}

void LQMenuVC::reloadData() {
    const auto& menus = model_.allMenus();
    // A row may have asked for this itself and is still at work.
    for (size_t i = menus.size(); i < menuViews_.size(); ++i) {
        // Hidden at once, as the deletion waits for the event loop and the old row would show
        // until then.
        menuViews_[i]->hide();
        menuViews_[i]->deleteLater();
    }
    // New places are null and get their view in the loop below.
    menuViews_.resize(menus.size());
    int top = 0;
    for (size_t i = 0; i < menus.size(); ++i) {
        QWidget*& view = menuViews_[i];
        const bool entry = menus[i]->type == LQMenuItem::Entry;
        // Folding or a change of user moves headings to other positions, so a place may hold the
        // wrong kind of view. view is a reference: setting it to null empties the place in
        // menuViews_.
        if (view && entry != (qobject_cast<LQMenuItemCell*>(view) != nullptr)) {
            view->hide();
            view->deleteLater();
            view = nullptr;
        }
        if (!view)
            view = entry ? makeEntry() : makeHeading();
        // Must come before sizeHint(), as a heading's height depends on the bound group: 48 for
        // song lists, 42 otherwise.
        rebind(int(i));
        view->setGeometry(0, top, sidebarWidth, view->sizeHint().height());
        top += view->height();
    }
    rows_->resize(sidebarWidth, top + listBottom);
    // New views are still hidden, and the sidebar's size has not changed, so their visibility is
    // set from here.
    resizeEvent(nullptr);

    // As they stand; by itself the order is that of their making.
    QWidget* before = mainMenuButton_;
    for (QWidget* const view : menuViews_) {
        auto stops = view->findChildren<QAbstractButton*>(); // of a heading
        if (auto* const entry = qobject_cast<QAbstractButton*>(view))
            stops = {entry};
        for (QWidget* const next : stops) {
            setTabOrder(before, next);
            before = next;
        }
    }
}

// The line lies at y 37, the last pixel row above the scroll area, where no row can cover it.
void LQMenuVC::paintEvent(QPaintEvent*) {
    // Rows that go on above end at a line, not in nothing.
    if (scrollView_->verticalScrollBar()->value() > 0)
        QPainter(this).fillRect(0, listTop - 1, width(), 1, LQStyle::currentStyle()->CL1);
}

void LQMenuVC::resizeEvent(QResizeEvent*) {
    windowControlView_->setGeometry(16, 10, 56, 16);
    // Cut off beside the icons.
    const bool isWhole = width() >= sidebarWidth;
    windowControlView_->setVisible(isWhole);
    // Hidden headings keep their place, so in the narrow form gaps remain between the groups of
    // icons.
    for (QWidget* const view : menuViews_)
        view->setVisible(isWhole || qobject_cast<LQMenuItemCell*>(view));
    // At the full 176 the button starts at 136, leaving 16 on the right; at 48 it is centred at
    // 12.
    mainMenuButton_->setGeometry(isWhole ? width() - 16 - 24 : (width() - 24) / 2, 6, 24, 24);
    scrollView_->setGeometry(0, listTop, width(), height() - listTop);
}
