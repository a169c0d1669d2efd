#include "LQSystemMenuView.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

namespace {

constexpr int rowHeight = 36;
constexpr int leastWidth = 160;
constexpr int mostWidth = 320;
constexpr int iconSize = 24;
constexpr int inset = 8;                        // of icon and arrow from the row's edges
constexpr int titleLeft = inset + iconSize + 8; // also without an icon
constexpr int arrowRoom = iconSize + inset;
constexpr int checkSize = 16;

LQLabel* makeTitle(const QString& text, QWidget* row) {
    auto* const label = new LQLabel(text, row);
    label->setFont(LQStyle::currentStyle()->F12);
    return label;
}

void colorTitle(LQLabel* title) {
    const auto style = LQStyle::currentStyle();
    title->setTextColor(title->isEnabled() ? style->CB0 : style->CB2);
    title->setHighlightedTextColor(LQStyle::currentStyle()->CW0);
}

QSize rowSize(const LQLabel* title, int otherWidth) {
    return {std::clamp(title->sizeHint().width() + otherWidth, leastWidth, mostWidth), rowHeight};
}

void drawMark(QPainter& painter, const char* name, const QColor& color, const QRectF& place) {
    painter.drawImage(place,
                      LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(QLatin1String(name)), color));
}

} // namespace

LQSystemMenuView::LQSystemMenuView(const QString& text, const QString& image)
    : icon(new LQImageView(this)), title(makeTitle(text, this)), keysLabel(makeTitle({}, this)) {
    icon->setCornerLevel(1);
    icon->setVisible(!image.isEmpty());
    if (image.startsWith(QLatin1String("http"), Qt::CaseInsensitive))
        icon->setImageUrl(image);
    else
        iconName = image;
    viewDidChangeStyle();
}

QWidgetAction* LQSystemMenuView::itemWithTitle(const QString& title, const QString& image, QObject* parent,
                                               std::function<void()> action, QMenu* submenu) {
    auto* const item = new QWidgetAction(parent);
    auto* const view = new LQSystemMenuView(title, image);
    view->opensSubmenu = submenu;
    item->setDefaultWidget(view);
    item->setText(LQMenu::plainTitle(title)); // for keyboard and screen readers
    item->setMenu(submenu);
    if (action)
        QObject::connect(item, &QAction::triggered, parent, std::move(action));
    return item;
}

void LQSystemMenuView::setKeys(const QKeySequence& keys) {
    keysLabel->setText(keys.toString(QKeySequence::NativeText));
}

QSize LQSystemMenuView::sizeHint() const {
    const int keys = keysLabel->text().isEmpty() ? 0 : keysLabel->sizeHint().width();
    return rowSize(title, titleLeft + keys + arrowRoom);
}

void LQSystemMenuView::viewDidChangeStyle() {
    colorTitle(title);
    keysLabel->setTextColor(isHighlighted ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CB1);
    if (iconName.isEmpty())
        return;
    const auto style = LQStyle::currentStyle();
    icon->setImage(
        LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(iconName), isHighlighted ? style->CW0
                                                                             : isEnabled() ? style->CB1
                                                                                           : style->CB2));
}

void LQSystemMenuView::itemDidChange(const QAction&, bool highlighted) {
    if (std::exchange(isHighlighted, highlighted) == highlighted)
        return;
    title->setHighlighted(highlighted);
    viewDidChangeStyle();
}

void LQSystemMenuView::resizeEvent(QResizeEvent*) {
    icon->setGeometry(inset, (height() - iconSize) / 2, iconSize, iconSize);
    const int keysWidth = keysLabel->text().isEmpty() ? 0 : keysLabel->sizeHint().width();
    const int right = width() - (keysWidth ? 2 * inset : arrowRoom);
    title->setGeometry(titleLeft, 0, right - keysWidth - titleLeft, height());
    keysLabel->setGeometry(right - keysWidth, 0, keysWidth, height());
}

void LQSystemMenuView::paintEvent(QPaintEvent* event) {
    LQMenuRow::paintEvent(event);
    if (!opensSubmenu)
        return;
    QPainter painter(this);
    drawMark(painter, "nav_go_forward",
             isHighlighted ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CB1,
             QRectF(width() - inset - iconSize, (height() - iconSize) / 2, iconSize, iconSize));
}

LQPopUpMenuItemView::LQPopUpMenuItemView(const QString& text) : title(makeTitle(text, this)) {
    colorTitle(title);
}

QSize LQPopUpMenuItemView::sizeHint() const {
    return rowSize(title, 16 + 8 + checkSize + inset);
}

void LQPopUpMenuItemView::viewDidChangeStyle() {
    colorTitle(title);
}

void LQPopUpMenuItemView::itemDidChange(const QAction& action, bool highlighted) {
    isChecked = action.isChecked();
    isHighlighted = highlighted;
    title->setHighlighted(highlighted);
}

void LQPopUpMenuItemView::resizeEvent(QResizeEvent*) {
    title->setGeometry(16, 0, width() - 16 - 8 - checkSize - inset, height());
}

void LQPopUpMenuItemView::paintEvent(QPaintEvent* event) {
    LQMenuRow::paintEvent(event);
    if (!isChecked)
        return;
    QPainter painter(this);
    drawMark(painter, "common-item-checked",
             isHighlighted ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CA0,
             QRectF(width() - inset - checkSize, (height() - checkSize) / 2, checkSize, checkSize));
}
