/*
 * Shows a tab bar as a row of plain titles with three looks: resting, under the pointer and
 * selected. QTabBar still keeps the tabs and the selection. event() records the tab under the
 * pointer in hovered_, and paintEvent() picks a look for each tab from that and the current index.
 */
#include "LQSegmentedControl.h"

#include "Widgets/Base/LQFocusRing.h"

#include <QHoverEvent>
#include <QPainter>

namespace {
constexpr int gap = 24;
}

LQSegmentedControl::LQSegmentedControl(QWidget* parent) : QTabBar(parent) {
    const auto style = LQStyle::currentStyle();
    normal_ = {style->F18, style->CB1};
    hover_ = {style->F18, style->CA0};
    selected_ = {style->FB18, style->CA0};
    setDrawBase(false);
    setExpanding(false);
    setUsesScrollButtons(false);
    setElideMode(Qt::ElideNone);
    // Without it Qt sends none of the hover events that event() relies on.
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
}

void LQSegmentedControl::assign(LQTextStyle& field, const LQTextStyle& attributes) {
    field = attributes;
    updateGeometry();
    update();
}

void LQSegmentedControl::setTitleTextAttributes(const LQTextStyle& attributes) {
    markCustomized("titleTextAttributes");
    assign(normal_, attributes);
}

void LQSegmentedControl::setHoverTitleTextAttributes(const LQTextStyle& attributes) {
    markCustomized("hoverTitleTextAttributes");
    assign(hover_, attributes);
}

void LQSegmentedControl::setSelectedTitleTextAttributes(const LQTextStyle& attributes) {
    markCustomized("selectedTitleTextAttributes");
    assign(selected_, attributes);
}

QSize LQSegmentedControl::tabSizeHint(int index) const {
    // As wide as the widest look, so that choosing one moves none.
    int width = 0, height = 0;
    for (const LQTextStyle* const look : {&normal_, &selected_}) {
        const QFontMetrics metrics(look->font.value_or(font()));
        width = std::max(width, metrics.horizontalAdvance(tabText(index)));
        height = std::max(height, metrics.height());
    }
    // The gap is shared by both sides, as titles are centred: one that is 40 wide at rest and 44
    // when selected gets 68, with 12 either side of the wider look.
    return {width + gap, height + 4};
}

bool LQSegmentedControl::event(QEvent* event) {
    const bool moves = event->type() == QEvent::HoverMove || event->type() == QEvent::HoverEnter;
    if (moves || event->type() == QEvent::HoverLeave) {
        // -1 stands for no tab, both after a leave and where tabAt() finds none, so it matches no
        // index while painting. Moves within one tab cause no repaint.
        const int now = moves ? tabAt(static_cast<QHoverEvent*>(event)->position().toPoint()) : -1;
        if (std::exchange(hovered_, now) != now)
            update();
    }
    return QTabBar::event(event);
}

void LQSegmentedControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    for (int i = 0; i < count(); ++i) {
        // Selected goes before hovered: the current tab looks the same with the pointer over it.
        const LQTextStyle& look = i == currentIndex() ? selected_ : i == hovered_ ? hover_ : normal_;
        // A look without a font takes the widget's, as in tabSizeHint(); the two must agree or
        // titles outgrow their tabs.
        painter.setFont(look.font.value_or(font()));
        painter.setPen(look.foregroundColor);
        painter.drawText(tabRect(i), Qt::AlignCenter | Qt::TextSingleLine, tabText(i));
    }
    // The index is -1 while there are no tabs, and then there is nothing to put a ring around.
    if (currentIndex() >= 0)
        LQDrawFocusRing(painter, this, tabRect(currentIndex()), 4);
}
