#include "LQGroupMenuCell.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Menu/LQSystemMenuView.h"
#include "Widgets/Style/LQStyle.h"

#include <QContextMenuEvent>

namespace {

constexpr int sideMargin = 16;
constexpr int titleHeight = 18;
constexpr int titleBottom = 10; // above the row's bottom
constexpr int buttonSide = 24;

} // namespace

LQGroupMenuCell::LQGroupMenuCell(QWidget* parent)
    : LQView(parent), actionTitle(new LQLabel(this)), createBtn(new LQAccessoryButton(this)),
      moreOrLessBtn(new LQAccessoryButton(this)) {
    createBtn->setIcon(QStringLiteral("menu_list_create_normal"));
    createBtn->setAccessibleName(QStringLiteral("新建歌单"));
    createBtn->setToolTip(createBtn->accessibleName());
    connect(createBtn, &LQButton::clicked, this, &LQGroupMenuCell::createListTapped);
    connect(moreOrLessBtn, &LQButton::clicked, this,
            [this] { emit expandToggled(item->businessType, !item->isExpand); });
}

void LQGroupMenuCell::bindData(const LQMenuItemPtr& group) {
    item = std::static_pointer_cast<LQGroupMenuItem>(group);
    actionTitle->setText(item->title);
    createBtn->setVisible(item->businessType == LQGroupMenuItem::MySongLists);
    moreOrLessBtn->setVisible(item->holdsSongLists() && !item->subMenus().empty());
    moreOrLessBtn->setIcon(item->isExpand ? QStringLiteral("menu_list_show_less_normal")
                                          : QStringLiteral("menu_list_show_more_normal"));
    moreOrLessBtn->setAccessibleName(item->isExpand ? QStringLiteral("收起") : QStringLiteral("展开"));
    resizeEvent(nullptr);
}

void LQGroupMenuCell::viewDidChangeStyle() {
    QFont font = LQStyle::currentStyle()->F12;
    font.setWeight(QFont::Normal);
    actionTitle->setFont(font);
    actionTitle->setTextColor(LQStyle::currentStyle()->CB1);
}

QSize LQGroupMenuCell::sizeHint() const {
    return {176, item && item->holdsSongLists() ? 48 : 42};
}

void LQGroupMenuCell::resizeEvent(QResizeEvent*) {
    const int titleTop = height() - titleBottom - titleHeight;
    const int buttonTop = titleTop + (titleHeight - buttonSide) / 2;
    int right = width() - sideMargin;
    for (auto* const button : {moreOrLessBtn, createBtn}) {
        if (button->isHidden())
            continue;
        button->setGeometry(right - buttonSide, buttonTop, buttonSide, buttonSide);
        right -= buttonSide;
    }
    actionTitle->setGeometry(sideMargin, titleTop, right - sideMargin, titleHeight);
}

void LQGroupMenuCell::contextMenuEvent(QContextMenuEvent* event) {
    if (!item || !item->holdsSongLists())
        return;
    LQMenu menu;
    menu.addAction(LQSystemMenuView::itemWithTitle(QStringLiteral("刷新"), {}, &menu,
                                                   [this] { emit refreshTapped(item->businessType); }));
    menu.exec(event->globalPos());
}
