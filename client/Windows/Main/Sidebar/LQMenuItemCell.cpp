#include "LQMenuItemCell.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Menu/LQSystemMenuView.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/ToolTipStyle.h"

#include <QContextMenuEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int sideMargin = 8;
constexpr int contentHeight = 32;
constexpr int iconSide = 24;
constexpr int gap = 8;
constexpr int titleRight = 8;
constexpr int badgeHeight = 16;
constexpr double cornerRadius = 2;

QFont titleFont() {
    QFont font = LQStyle::currentStyle()->F12;
    font.setWeight(QFont::Normal);
    return font;
}

} // namespace

LQMenuItemCell::LQMenuItemCell(QWidget* parent)
    : QAbstractButton(parent), actionImage_(new LQImageView(this)) {
    // Has Qt repaint the cell when the pointer enters or leaves; paintEvent asks underMouse() for
    // the hover ground.
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    // Presses on the icon have to reach the button below it.
    actionImage_->setAttribute(Qt::WA_TransparentForMouseEvents);
    actionImage_->setCornerLevel(1);
    actionImage_->setImageSize({iconSide, iconSide});
    actionImage_->setImageScaling(LQImageView::ScaleToFill);
    actionImage_->setAnimated(false);
}

void LQMenuItemCell::bindData(const LQMenuItemPtr& menu) {
    item_ = menu;
    setText(item_->title);
    setAccessibleName(item_->title);
    // A value marks a song list, so the fixed entries get no tool tip.
    setToolTip(item_->value.isEmpty() ? QString() : ToolTipStyle::plainText(item_->title));
    updateIcon();
    update();
}

void LQMenuItemCell::viewDidChangeStyle() {
    updateIcon();
    update();
}

void LQMenuItemCell::updateIcon() {
    if (!item_)
        return;
    // exchange stores the new name and returns the old one, so a rebind for a mere change of
    // selection or badge keeps the picture and renews just the tint.
    if (std::exchange(shownImage_, item_->normalImage) != item_->normalImage ||
        actionImage_->image().isNull())
        loadIcon();
    // A cover keeps its colours; what stands in for it is an icon like the others.
    actionImage_->setTintColor(showsCover_ ? QColor() : item_->selected ? selectedIconColor_ : iconColor_);
}

void LQMenuItemCell::loadIcon() {
    const bool remote = item_->normalImage.startsWith("http"_L1);
    // Stands in while a cover loads, and stays if there is no picture name at all.
    const QImage icon = LQImageUtils::imageNamed(
        remote || item_->normalImage.isEmpty() ? u"menu_collect_btn_normal"_s : item_->normalImage);
    showsCover_ = false;
    actionImage_->setImageUrl({});
    actionImage_->setImage(icon);
    if (!remote)
        return;
    // Runs when the load ends. updateIcon is wanted here for the tint: shownImage_ already holds
    // the address, so with a picture in place nothing is loaded again.
    actionImage_->setImageDidLoadBlock([this, icon](const QImage& cover) {
        showsCover_ = !cover.isNull();
        if (!showsCover_)
            actionImage_->setImage(icon);
        updateIcon();
    });
    actionImage_->setImageUrl(item_->normalImage);
    showsCover_ = actionImage_->image() != icon; // it was in memory
}

QRect LQMenuItemCell::contentRect() const {
    // In a cell of 176 by 37 this is x 8, y 2, 160 wide and 32 high.
    return {sideMargin, (height() - contentHeight) / 2, width() - 2 * sideMargin, contentHeight};
}

void LQMenuItemCell::resizeEvent(QResizeEvent*) {
    const QRect content = contentRect();
    actionImage_->setGeometry(content.left() + gap, content.top() + (contentHeight - iconSide) / 2, iconSide,
                              iconSide);
}

void LQMenuItemCell::paintEvent(QPaintEvent*) {
    if (!item_)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const QRect content = contentRect();
    if (item_->selected || underMouse()) {
        painter.setBrush(item_->selected ? selectedBackgroundColor_ : highlightedBackgroundColor_);
        painter.drawRoundedRect(content, cornerRadius, cornerRadius);
    }

    // QRect::right() is the last pixel inside, hence the + 1: 167 + 1 - 8 gives 160 in a cell 176
    // wide.
    int right = content.right() + 1 - titleRight;
    if (!item_->badgeValue.isEmpty()) {
        const QFont font = LQStyle::currentStyle()->F10;
        // Never narrower than high, so a single narrow digit sits in a circle: a text 4 wide asks
        // for 14 and gets 16, one 12 wide gets 22.
        const int width = std::max(badgeHeight, QFontMetrics(font).horizontalAdvance(item_->badgeValue) + 10);
        const QRect badge(right - width, content.top() + (contentHeight - badgeHeight) / 2, width,
                          badgeHeight);
        // A selected row already has selectedBackgroundColor_ as its ground, so the badge swaps
        // its two colours to stand out.
        painter.setBrush(item_->selected ? selectedTextColor_ : selectedBackgroundColor_);
        painter.drawRoundedRect(badge, badgeHeight / 2.0, badgeHeight / 2.0);
        painter.setFont(font);
        painter.setPen(item_->selected ? selectedBackgroundColor_ : selectedTextColor_);
        painter.drawText(badge, Qt::AlignCenter, item_->badgeValue);
        right = badge.left() - gap;
    }

    // The icon covers 16 to 39, so the title starts at 48, which is also LQMenuVC::iconsWidth: the
    // narrow sidebar ends just before the text.
    const int left = actionImage_->geometry().right() + 1 + gap;
    const QRect title(left, content.top(), right - left, contentHeight);
    painter.setFont(titleFont());
    painter.setPen(item_->selected ? selectedTextColor_ : textColor_);
    painter.drawText(title, Qt::AlignVCenter | Qt::TextSingleLine,
                     QFontMetrics(titleFont()).elidedText(item_->title, Qt::ElideRight, title.width()));
    LQDrawFocusRing(painter, this, content, cornerRadius);
}

void LQMenuItemCell::mouseDoubleClickEvent(QMouseEvent* event) {
    // The base class treats this as another press, so a second clicked() follows on release, after
    // doubleClicked().
    QAbstractButton::mouseDoubleClickEvent(event);
    emit doubleClicked();
}

void LQMenuItemCell::keyPressEvent(QKeyEvent* event) {
    if (!LQPressWithReturn(*this, *event))
        QAbstractButton::keyPressEvent(event);
}

void LQMenuItemCell::contextMenuEvent(QContextMenuEvent* event) {
    if (!item_ || !item_->groupMenu || !item_->groupMenu->holdsSongLists())
        return;
    LQMenu menu;
    // Lists may come and go while the menu is open: the cell then shows another one, or has gone.
    const auto add = [&](const QString& title, void (LQMenuItemCell::*signal)(const LQMenuItemPtr&)) {
        // The action holds its own reference to the item, so the signal carries the list the menu
        // was opened on, even if the cell has been bound to another since.
        menu.addAction(
            LQSystemMenuView::itemWithTitle(title, {}, &menu, [self = QPointer(this), signal, item = item_] {
                if (self)
                    emit(self->*signal)(item);
            }));
    };
    add(u"播放"_s, &LQMenuItemCell::playCollect);
    if (item_->groupMenu->businessType == LQGroupMenuItem::MySongLists) {
        add(u"编辑歌单"_s, &LQMenuItemCell::updateCollect);
        add(u"删除"_s, &LQMenuItemCell::deleteCollect);
    } else {
        add(u"取消收藏"_s, &LQMenuItemCell::unFavoriteCollect);
    }
    menu.exec(event->globalPos());
}
