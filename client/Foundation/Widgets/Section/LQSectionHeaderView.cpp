/*
 * Lays out section headers, a title with an optional button made on demand, and draws the thin
 * lines of inner headers and footers. Resizing and the button's creation both lead to
 * layoutSubviews(), where a subclass shifts the content through titleLabelMarginTop().
 */
#include "LQSectionHeaderView.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

namespace {
constexpr int margin = 16;
constexpr int buttonSize = 24;
constexpr int buttonMargin = 8;
constexpr int roomForButton = 56;
} // namespace

LQSectionHeaderView::LQSectionHeaderView(QWidget* parent)
    : QWidget(parent), title_(new LQSecondaryLabel(this)) {
    title_->setFont(LQStyle::currentStyle()->F12);
}

LQIconButton* LQSectionHeaderView::operationButton() {
    if (!button_) {
        button_ = new LQIconButton(this);
        button_->setIconType(LQIconButton::Refresh);
        button_->resize(buttonSize, buttonSize);
        button_->setTitleColor(LQStyle::currentStyle()->CB1);
        // A child added to a parent already on screen stays hidden until shown, and no resize
        // follows that would place it.
        button_->show();
        layoutSubviews();
    }
    return button_;
}

void LQSectionHeaderView::viewDidChangeStyle() {
    if (button_)
        button_->setTitleColor(LQStyle::currentStyle()->CB1);
    update();
}

void LQSectionHeaderView::resizeEvent(QResizeEvent*) {
    layoutSubviews();
}

void LQSectionHeaderView::layoutSubviews() {
    // At a width of 300 with a button, the title spans 16 to 244 and the button starts at 268.
    const int right = button_ ? roomForButton : margin;
    title_->setGeometry(margin, titleLabelMarginTop(), std::max(0, width() - margin - right), height());
    if (button_)
        button_->move(width() - buttonMargin - buttonSize,
                      (height() - buttonSize) / 2 + titleLabelMarginTop());
}

void LQInnerSectionHeaderView::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(0, 5, width(), 1, LQStyle::currentStyle()->CL1);
}

LQSectionFooterView::LQSectionFooterView(QWidget* parent) : QWidget(parent) {}

void LQSectionFooterView::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(0, height() - 1, width(), 1, LQStyle::currentStyle()->CL1);
}
