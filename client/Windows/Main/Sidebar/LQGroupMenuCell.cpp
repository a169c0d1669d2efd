/*
 * Shows the heading of a sidebar group from the item bindData stores, and turns clicks and the
 * context menu into signals that name the group. The cell leaves the item as it is: fold state and
 * lists change elsewhere, and another bindData then shows the result. Binding has to come before
 * the fold button can be used, as its handler reads the stored item.
 */
#include "LQGroupMenuCell.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Menu/LQSystemMenuView.h"
#include "Widgets/Style/LQStyle.h"

#include <QContextMenuEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int sideMargin = 16;
constexpr int titleHeight = 18;
constexpr int titleBottom = 10; // above the row's bottom
constexpr int buttonSide = 24;

} // namespace

LQGroupMenuCell::LQGroupMenuCell(QWidget* parent)
    : LQView(parent), actionTitle_(new LQLabel(this)), createBtn_(new LQAccessoryButton(this)),
      moreOrLessBtn_(new LQAccessoryButton(this)) {
    createBtn_->setIcon(u"menu_list_create_normal"_s);
    createBtn_->setAccessibleName(u"新建歌单"_s);
    createBtn_->setToolTip(createBtn_->accessibleName());
    connect(createBtn_, &LQButton::clicked, this, &LQGroupMenuCell::createListTapped);
    // Reads the item at the time of the click, so the request is the opposite of the state then:
    // an open group asks for false.
    connect(moreOrLessBtn_, &LQButton::clicked, this,
            [this] { emit expandToggled(item_->businessType, !item_->isExpand); });
}

void LQGroupMenuCell::bindData(const LQMenuItemPtr& group) {
    // The cast is unchecked: the caller must pass a group, not an entry.
    item_ = std::static_pointer_cast<LQGroupMenuItem>(group);
    actionTitle_->setText(item_->title);
    createBtn_->setVisible(item_->businessType == LQGroupMenuItem::MySongLists);
    moreOrLessBtn_->setVisible(item_->holdsSongLists() && !item_->subMenus().empty());
    moreOrLessBtn_->setIcon(item_->isExpand ? u"menu_list_show_less_normal"_s
                                            : u"menu_list_show_more_normal"_s);
    moreOrLessBtn_->setAccessibleName(item_->isExpand ? u"收起"_s : u"展开"_s);
    // The buttons' visibility may have changed without a change of size, so the title's width has
    // to be worked out again here.
    resizeEvent(nullptr);
}

void LQGroupMenuCell::viewDidChangeStyle() {
    QFont font = LQStyle::currentStyle()->F12;
    font.setWeight(QFont::Normal);
    actionTitle_->setFont(font);
    actionTitle_->setTextColor(LQStyle::currentStyle()->CB1);
}

QSize LQGroupMenuCell::sizeHint() const {
    return {176, item_ && item_->holdsSongLists() ? 48 : 42};
}

void LQGroupMenuCell::resizeEvent(QResizeEvent*) {
    const int titleTop = height() - titleBottom - titleHeight;
    // Centres the taller button on the title: (18 - 24) / 2 moves it 3 up. In a row 42 high the
    // title starts at 14 and the button at 11.
    const int buttonTop = titleTop + (titleHeight - buttonSide) / 2;
    int right = width() - sideMargin;
    for (auto* const button : {moreOrLessBtn_, createBtn_}) {
        // isHidden() tells what bindData asked for even while the sidebar itself is not on screen;
        // isVisible() would then be false for both.
        if (button->isHidden())
            continue;
        button->setGeometry(right - buttonSide, buttonTop, buttonSide, buttonSide);
        right -= buttonSide;
    }
    actionTitle_->setGeometry(sideMargin, titleTop, right - sideMargin, titleHeight);
}

void LQGroupMenuCell::contextMenuEvent(QContextMenuEvent* event) {
    if (!item_ || !item_->holdsSongLists())
        return;
    LQMenu menu;
    menu.addAction(LQSystemMenuView::itemWithTitle(u"刷新"_s, {}, &menu,
                                                   [self = QPointer(this), type = item_->businessType] {
                                                       if (self)
                                                           emit self->refreshTapped(type);
                                                   }));
    menu.exec(event->globalPos());
}
