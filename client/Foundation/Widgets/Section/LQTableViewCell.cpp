#include "LQTableViewCell.h"

#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

#include <QAbstractButton>
#include <QEvent>

namespace {

constexpr int margin = 16;
constexpr int gap = 8;
constexpr int imageInset = 7;

enum class Buttons { Included, Skipped };

void passDown(const QWidget& view, const char* property, bool value, Buttons buttons) {
    for (QObject* const child : view.children()) {
        auto* const widget = qobject_cast<QWidget*>(child);
        if (!widget || (buttons == Buttons::Skipped && qobject_cast<QAbstractButton*>(widget)))
            continue;
        if (widget->metaObject()->indexOfProperty(property) >= 0)
            widget->setProperty(property, value);
        passDown(*widget, property, value, buttons);
    }
}

} // namespace

LQTableViewCell::LQTableViewCell(QWidget* parent) : LQView(parent) {}

LQLabel* LQTableViewCell::textLabel() {
    if (!label) {
        const auto style = LQStyle::currentStyle();
        label = new LQLabel(this);
        label->setFont(style->F12);
        label->setTextColor(labelColor = style->CB0);
        label->setHighlightedTextColor(Qt::white);
        label->setHighlighted(highlighted);
        label->show();
        layoutSubviews();
    }
    return label;
}

LQImageView* LQTableViewCell::imageView() {
    if (!image) {
        image = new LQImageView(this);
        image->show();
        layoutSubviews();
    }
    return image;
}

void LQTableViewCell::setImageRatio(double value) {
    ratio = value;
    layoutSubviews();
}

void LQTableViewCell::setAccessoryView(QWidget* view) {
    if (view == accessory)
        return;
    delete std::exchange(accessory, view);
    if (view) {
        view->setParent(this);
        view->show();
    }
    layoutSubviews();
}

void LQTableViewCell::replaceBackground(QWidget*& background, QWidget* view) {
    if (view == background)
        return;
    delete std::exchange(background, view);
    if (!view)
        return;
    view->setParent(this);
    view->setAttribute(Qt::WA_TransparentForMouseEvents);
    view->lower();
    view->setGeometry(rect());
}

void LQTableViewCell::setHighlightedBackgroundView(QWidget* view) {
    replaceBackground(highlightedBackground, view);
    if (view)
        view->setVisible(highlighted);
}

void LQTableViewCell::setSelectedBackgroundView(QWidget* view) {
    replaceBackground(selectedBackground, view);
    if (view)
        view->setVisible(selected);
}

void LQTableViewCell::setHighlighted(bool value) {
    if (highlighted == value)
        return;
    highlighted = value;
    if (highlightedBackground)
        highlightedBackground->setVisible(value);
    passDown(*this, "highlighted", value, Buttons::Skipped);
}

void LQTableViewCell::setSelected(bool value) {
    if (selected == value)
        return;
    if (value)
        setHighlighted(false);
    selected = value;
    if (selectedBackground)
        selectedBackground->setVisible(value);
    passDown(*this, "selected", value, Buttons::Included);
}

void LQTableViewCell::viewDidChangeStyle() {
    // A colour that the owner chose stays.
    if (label && label->textColor() == labelColor)
        label->setTextColor(labelColor = LQStyle::currentStyle()->CB0);
}

bool LQTableViewCell::event(QEvent* event) {
    // A part has changed its natural size.
    if (event->type() == QEvent::LayoutRequest)
        layoutSubviews();
    return LQView::event(event);
}

void LQTableViewCell::resizeEvent(QResizeEvent*) {
    layoutSubviews();
}

void LQTableViewCell::layoutSubviews() {
    int left = margin;
    int right = width() - margin;
    for (QWidget* const background : {highlightedBackground, selectedBackground})
        if (background)
            background->setGeometry(rect());
    if (image) {
        const int side = std::max(0, height() - 2 * imageInset);
        image->setGeometry(margin, imageInset, qRound(side * (ratio > 0 ? ratio : 1)), side);
        left = image->geometry().right() + 1 + gap;
    }
    if (accessory) {
        if (!accessory->testAttribute(Qt::WA_Resized))
            accessory->resize(accessory->sizeHint());
        accessory->move(right - accessory->width(), (height() - accessory->height()) / 2);
        right = accessory->x() - gap;
    }
    if (label)
        label->setGeometry(left, 0, std::max(0, right - left), height());
}
