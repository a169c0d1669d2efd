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
    : QWidget(parent), title(new LQSecondaryLabel(this)) {
    title->setFont(LQStyle::currentStyle()->F12);
}

LQIconButton* LQSectionHeaderView::operationButton() {
    if (!button) {
        button = new LQIconButton(this);
        button->setIconType(LQIconButton::Refresh);
        button->resize(buttonSize, buttonSize);
        button->setTitleColor(LQStyle::currentStyle()->CB1);
        button->show();
        layoutSubviews();
    }
    return button;
}

void LQSectionHeaderView::viewDidChangeStyle() {
    if (button)
        button->setTitleColor(LQStyle::currentStyle()->CB1);
    update();
}

void LQSectionHeaderView::resizeEvent(QResizeEvent*) {
    layoutSubviews();
}

void LQSectionHeaderView::layoutSubviews() {
    const int right = button ? roomForButton : margin;
    title->setGeometry(margin, titleLabelMarginTop(), std::max(0, width() - margin - right), height());
    if (button)
        button->move(width() - buttonMargin - buttonSize,
                     (height() - buttonSize) / 2 + titleLabelMarginTop());
}

void LQInnerSectionHeaderView::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(0, 5, width(), 1, LQStyle::currentStyle()->CL1);
}

LQSectionFooterView::LQSectionFooterView(QWidget* parent) : QWidget(parent) {}

void LQSectionFooterView::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(0, height() - 1, width(), 1, LQStyle::currentStyle()->CL1);
}
