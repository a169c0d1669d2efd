/*
 * Builds two kinds of menu row on LQMenuRow: one with icon, title, keys and submenu arrow, one
 * with a title and a check mark. Texts and icon are child widgets placed in resizeEvent(); arrow
 * and check mark are painted after the base row has painted. itemDidChange() stores the highlight,
 * which colouring and painting then read. sizeHint() and resizeEvent() of a row count the same
 * gaps, so a change to one has to be made in the other.
 */
#include "LQSystemMenuView.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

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

// Sets both colours at once, so that setHighlighted() can switch between them. A label is disabled
// along with its row, so its own state is enough to ask.
void colorTitle(LQLabel* title) {
    const auto style = LQStyle::currentStyle();
    title->setTextColor(title->isEnabled() ? style->CB0 : style->CB2);
    title->setHighlightedTextColor(LQStyle::currentStyle()->CW0);
}

QSize rowSize(const LQLabel* title, int otherWidth) {
    // With 72 beside it, a title of 300 asks for 372 and gets 320; one of 50 asks for 122 and gets
    // 160.
    return {std::clamp(title->sizeHint().width() + otherWidth, leastWidth, mostWidth), rowHeight};
}

void drawMark(QPainter& painter, const char* name, const QColor& color, const QRectF& place) {
    painter.drawImage(place,
                      LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(QLatin1String(name)), color));
}

} // namespace

LQSystemMenuView::LQSystemMenuView(const QString& text, const QString& image)
    : icon_(new LQImageView(this)), title_(makeTitle(text, this)), keysLabel_(makeTitle({}, this)) {
    icon_->setCornerLevel(1);
    icon_->setVisible(!image.isEmpty());
    // A URL leaves iconName_ empty, so viewDidChangeStyle() does not tint or replace that picture.
    if (image.startsWith("http"_L1, Qt::CaseInsensitive))
        icon_->setImageUrl(image);
    else
        iconName_ = image;
    viewDidChangeStyle();
}

QWidgetAction* LQSystemMenuView::itemWithTitle(const QString& title, const QString& image, QObject* parent,
                                               std::function<void()> action, QMenu* submenu) {
    auto* const item = new QWidgetAction(parent);
    auto* const view = new LQSystemMenuView(title, image);
    view->opensSubmenu_ = submenu;
    item->setDefaultWidget(view);
    item->setText(LQMenu::plainTitle(title)); // for keyboard and screen readers
    item->setMenu(submenu);
    // With `parent` as the context, the action is no longer called once the parent is gone.
    if (action)
        QObject::connect(item, &QAction::triggered, parent, std::move(action));
    return item;
}

void LQSystemMenuView::setKeys(const QKeySequence& keys) {
    keysLabel_->setText(keys.toString(QKeySequence::NativeText));
}

// A title of 100 with keys of 50 asks for 40 + 100 + 50 + 32 = 222. resizeEvent() then keeps 16
// free at the right, which leaves the title 116: the spare 16 are the gap before the keys.
QSize LQSystemMenuView::sizeHint() const {
    const int keys = keysLabel_->text().isEmpty() ? 0 : keysLabel_->sizeHint().width();
    return rowSize(title_, titleLeft + keys + arrowRoom);
}

void LQSystemMenuView::viewDidChangeStyle() {
    colorTitle(title_);
    // The keys get one colour for the present state, so they have to be coloured again whenever
    // the highlight changes.
    keysLabel_->setTextColor(isHighlighted_ ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CB1);
    if (iconName_.isEmpty())
        return;
    const auto style = LQStyle::currentStyle();
    icon_->setImage(
        LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(iconName_), isHighlighted_ ? style->CW0
                                                                              : isEnabled()  ? style->CB1
                                                                                             : style->CB2));
}

void LQSystemMenuView::itemDidChange(const QAction&, bool highlighted) {
    // Stores the new state and compares the old one, so a repeated call does not tint the icon
    // again.
    if (std::exchange(isHighlighted_, highlighted) == highlighted)
        return;
    title_->setHighlighted(highlighted);
    viewDidChangeStyle();
}

void LQSystemMenuView::resizeEvent(QResizeEvent*) {
    icon_->setGeometry(inset, (height() - iconSize) / 2, iconSize, iconSize);
    const int keysWidth = keysLabel_->text().isEmpty() ? 0 : keysLabel_->sizeHint().width();
    const int right = width() - (keysWidth ? 2 * inset : arrowRoom);
    title_->setGeometry(titleLeft, 0, right - keysWidth - titleLeft, height());
    keysLabel_->setGeometry(right - keysWidth, 0, keysWidth, height());
}

void LQSystemMenuView::paintEvent(QPaintEvent* event) {
    LQMenuRow::paintEvent(event);
    if (!opensSubmenu_)
        return;
    QPainter painter(this);
    drawMark(painter, "nav_go_forward",
             isHighlighted_ ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CB1,
             QRectF(width() - inset - iconSize, (height() - iconSize) / 2, iconSize, iconSize));
}

LQPopUpMenuItemView::LQPopUpMenuItemView(const QString& text) : title_(makeTitle(text, this)) {
    colorTitle(title_);
}

// 16 before the title, 8 after it, then the mark and its inset: 48 in all, as resizeEvent() takes
// off again.
QSize LQPopUpMenuItemView::sizeHint() const {
    return rowSize(title_, 16 + 8 + checkSize + inset);
}

void LQPopUpMenuItemView::viewDidChangeStyle() {
    colorTitle(title_);
}

// No early return here: the check can change while the highlight stays.
void LQPopUpMenuItemView::itemDidChange(const QAction& action, bool highlighted) {
    isChecked_ = action.isChecked();
    isHighlighted_ = highlighted;
    title_->setHighlighted(highlighted);
}

void LQPopUpMenuItemView::resizeEvent(QResizeEvent*) {
    title_->setGeometry(16, 0, width() - 16 - 8 - checkSize - inset, height());
}

void LQPopUpMenuItemView::paintEvent(QPaintEvent* event) {
    LQMenuRow::paintEvent(event);
    if (!isChecked_)
        return;
    // Made after the base has finished, as a widget takes one active painter at a time.
    QPainter painter(this);
    drawMark(painter, "common-item-checked",
             isHighlighted_ ? LQStyle::currentStyle()->CW0 : LQStyle::currentStyle()->CA0,
             QRectF(width() - inset - checkSize, (height() - checkSize) / 2, checkSize, checkSize));
}
