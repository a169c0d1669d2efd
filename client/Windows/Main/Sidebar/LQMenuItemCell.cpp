#include "LQMenuItemCell.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Menu/LQSystemMenuView.h"
#include "Widgets/Style/LQStyle.h"

#include <QContextMenuEvent>
#include <QPainter>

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
    : QAbstractButton(parent), actionImage(new LQImageView(this)) {
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    actionImage->setAttribute(Qt::WA_TransparentForMouseEvents);
    actionImage->setCornerLevel(1);
    actionImage->setImageSize({iconSide, iconSide});
    actionImage->setImageScaling(LQImageView::ScaleToFill);
    actionImage->setAnimated(false);
}

void LQMenuItemCell::bindData(const LQMenuItemPtr& menu) {
    item = menu;
    setText(item->title);
    setAccessibleName(item->title);
    setToolTip(item->value.isEmpty() ? QString() : item->title.toHtmlEscaped());
    updateIcon();
    update();
}

void LQMenuItemCell::viewDidChangeStyle() {
    updateIcon();
    update();
}

void LQMenuItemCell::updateIcon() {
    if (!item)
        return;
    if (std::exchange(shownImage, item->normalImage) != item->normalImage || actionImage->image().isNull())
        loadIcon();
    // A cover keeps its colours; what stands in for it is an icon like the others.
    actionImage->setTintColor(showsCover ? QColor() : item->selected ? selectedIconColor : iconColor);
}

void LQMenuItemCell::loadIcon() {
    const bool remote = item->normalImage.startsWith(QLatin1String("http"));
    const QImage icon = LQImageUtils::imageNamed(remote || item->normalImage.isEmpty()
                                                     ? QStringLiteral("menu_collect_btn_normal")
                                                     : item->normalImage);
    showsCover = false;
    actionImage->setImageUrl({});
    actionImage->setImage(icon);
    if (!remote)
        return;
    actionImage->setImageDidLoadBlock([this, icon](const QImage& cover) {
        showsCover = !cover.isNull();
        if (!showsCover)
            actionImage->setImage(icon);
        updateIcon();
    });
    actionImage->setImageUrl(item->normalImage);
    showsCover = actionImage->image() != icon; // it was in memory
}

QRect LQMenuItemCell::contentRect() const {
    return {sideMargin, (height() - contentHeight) / 2, width() - 2 * sideMargin, contentHeight};
}

void LQMenuItemCell::resizeEvent(QResizeEvent*) {
    const QRect content = contentRect();
    actionImage->setGeometry(content.left() + gap, content.top() + (contentHeight - iconSide) / 2, iconSide,
                             iconSide);
}

void LQMenuItemCell::paintEvent(QPaintEvent*) {
    if (!item)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const QRect content = contentRect();
    if (item->selected || underMouse()) {
        painter.setBrush(item->selected ? selectedBackgroundColor : highlightedBackgroundColor);
        painter.drawRoundedRect(content, cornerRadius, cornerRadius);
    }

    int right = content.right() + 1 - titleRight;
    if (!item->badgeValue.isEmpty()) {
        const QFont font = LQStyle::currentStyle()->F10;
        const int width = std::max(badgeHeight, QFontMetrics(font).horizontalAdvance(item->badgeValue) + 10);
        const QRect badge(right - width, content.top() + (contentHeight - badgeHeight) / 2, width,
                          badgeHeight);
        painter.setBrush(item->selected ? selectedTextColor : selectedBackgroundColor);
        painter.drawRoundedRect(badge, badgeHeight / 2.0, badgeHeight / 2.0);
        painter.setFont(font);
        painter.setPen(item->selected ? selectedBackgroundColor : selectedTextColor);
        painter.drawText(badge, Qt::AlignCenter, item->badgeValue);
        right = badge.left() - gap;
    }

    const int left = actionImage->geometry().right() + 1 + gap;
    const QRect title(left, content.top(), right - left, contentHeight);
    painter.setFont(titleFont());
    painter.setPen(item->selected ? selectedTextColor : textColor);
    painter.drawText(title, Qt::AlignVCenter | Qt::TextSingleLine,
                     QFontMetrics(titleFont()).elidedText(item->title, Qt::ElideRight, title.width()));
    LQDrawFocusRing(painter, this, content, cornerRadius);
}

void LQMenuItemCell::mouseDoubleClickEvent(QMouseEvent* event) {
    QAbstractButton::mouseDoubleClickEvent(event);
    emit doubleClicked();
}

void LQMenuItemCell::contextMenuEvent(QContextMenuEvent* event) {
    if (!item || !item->groupMenu || !item->groupMenu->holdsSongLists())
        return;
    LQMenu menu;
    const auto add = [&](const QString& title, void (LQMenuItemCell::*signal)(const LQMenuItemPtr&)) {
        menu.addAction(
            LQSystemMenuView::itemWithTitle(title, {}, &menu, [this, signal] { emit(this->*signal)(item); }));
    };
    add(QStringLiteral("播放"), &LQMenuItemCell::playCollect);
    if (item->groupMenu->businessType == LQGroupMenuItem::MySongLists) {
        add(QStringLiteral("编辑歌单"), &LQMenuItemCell::updateCollect);
        add(QStringLiteral("删除"), &LQMenuItemCell::deleteCollect);
    } else {
        add(QStringLiteral("取消收藏"), &LQMenuItemCell::unFavoriteCollect);
    }
    menu.exec(event->globalPos());
}
