/*
 * Gives QComboBox another face and another drop-down, while items and current index stay with the
 * base class. paintEvent() draws border, title and arrow itself. showPopup() builds an LQMenu from
 * the items at each opening, waits for it to close and turns the chosen action back into an index.
 * As QComboBox's own popup is never opened there, the signals for a user's choice are emitted by
 * hand.
 */
#include "LQPopUpButton.h"

#include "LQSystemMenuView.h"
#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace {
constexpr int margin = 8;
constexpr int arrowSize = 16;
} // namespace

LQPopUpButton::LQPopUpButton(QWidget* parent) : QComboBox(parent) {
    setFont(LQStyle::currentStyle()->F12);
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
}

void LQPopUpButton::setSelectedTitles(const QStringList& titles) {
    selectedTitles_ = titles;
    updateGeometry();
    update();
}

QString LQPopUpButton::titleOfSelectedItem() const {
    // value() falls back to the item's own text when the list is too short, and also for index -1,
    // when nothing is selected.
    return selectedTitles_.value(currentIndex(), currentText());
}

void LQPopUpButton::setBorderWidth(double width) {
    borderWidth_ = width;
    update();
}

void LQPopUpButton::setCornerRadius(double points) {
    cornerRadius_ = points;
    update();
}

void LQPopUpButton::setBorderColor(const QColor& color) {
    borderColor_ = color;
    update();
}

void LQPopUpButton::setArrowImage(const QImage& image) {
    arrowImage_ = image;
    update();
}

QSize LQPopUpButton::sizeHint() const {
    int widest = 0;
    // Measures all titles, not just the selected one, so that a new choice doesn't change the
    // width.
    for (int i = 0; i < count(); ++i)
        widest = std::max(widest, fontMetrics().horizontalAdvance(selectedTitles_.value(i, itemText(i))));
    // The three margins lie left of the title, between title and arrow, and right of the arrow: a
    // widest title of 100 gives 100 + 16 + 24 = 140.
    return {std::max(64, widest + arrowSize + 3 * margin), 28};
}

QSize LQPopUpButton::minimumSizeHint() const {
    return {64, 24};
}

void LQPopUpButton::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (!isEnabled())
        painter.setOpacity(0.4);
    if (borderWidth_ > 0) {
        painter.setPen(borderColor_.isValid() ? borderColor_ : style->isNight ? style->CL2 : style->CB2);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius_, cornerRadius_);
    }
    const int arrowLeft = width() - arrowSize - margin;
    // The counterpart of sizeHint(): at a width of 140 the arrow starts at 116 and the title gets
    // 8 to 108, exactly the 100 measured. Anything narrower shortens the title.
    const QRect title(margin, 0, arrowLeft - 2 * margin, height());
    painter.setPen(style->CB0);
    painter.drawText(title, Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(titleOfSelectedItem(), Qt::ElideRight, title.width()));
    // Only the style's arrow is tinted. An image that was set keeps its colours, and both are
    // scaled to the same square.
    const QImage arrow = arrowImage_.isNull()
                             ? LQImageUtils::imageWithTintColor(
                                   LQImageUtils::imageNamed(u"common-arrow-down-16"_s), style->CB1)
                             : arrowImage_;
    painter.drawImage(QRectF(arrowLeft, (height() - arrowSize) / 2, arrowSize, arrowSize), arrow);
    LQDrawFocusRing(painter, this, rect(), cornerRadius_);
}

void LQPopUpButton::showPopup() {
    LQMenu menu(this);
    for (int i = 0; i < count(); ++i) {
        // The menu owns the action and the action owns its row, so they all go when the menu
        // leaves scope.
        auto* const item = new QWidgetAction(&menu);
        item->setDefaultWidget(new LQPopUpMenuItemView(itemText(i)));
        item->setText(LQMenu::plainTitle(itemText(i)));
        item->setCheckable(true);
        item->setChecked(i == currentIndex());
        item->setData(i);
        menu.addAction(item);
    }
    menu.setMinimumWidth(width());
    // The keys start from the present choice.
    connect(&menu, &QMenu::aboutToShow, &menu,
            [&] { menu.setActiveAction(menu.actions().value(currentIndex())); });
    const QPointer<LQPopUpButton> alive(this);
    const QAction* const chosen = menu.exec(mapToGlobal(QPoint(0, height() + 2)));
    // Null when the menu was closed without a choice; the selection then stays and nothing is
    // emitted.
    if (!alive || !chosen)
        return;
    const int index = chosen->data().toInt();
    // Set before the signals, so that slots asking for the current index get the new one. Choosing
    // the present item again changes no index but still emits both.
    setCurrentIndex(index);
    emit activated(index);
    emit textActivated(itemText(index));
}

void LQPopUpButton::wheelEvent(QWheelEvent* event) {
    // The page under it scrolls on; a choice takes a click.
    event->ignore();
}
