/*
 * Keeps a table row's parts, geometry and state in step. The label and the picture come into being
 * on first request. New parts, a new picture ratio, a resize and a layout request all end in
 * layoutSubviews(), which works from the outer edges inwards. Highlight and selection act on a
 * real change alone: the flag is stored, the matching background is shown or hidden, and
 * passDown() carries the value through the child views as a Qt property.
 */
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

// Walks the child tree depth first. A skipped button is left out together with everything inside
// it, because the recursion is not reached for it.
void passDown(const QWidget& view, const char* property, bool value, Buttons buttons) {
    for (QObject* const child : view.children()) {
        auto* const widget = qobject_cast<QWidget*>(child);
        if (!widget || (buttons == Buttons::Skipped && qobject_cast<QAbstractButton*>(widget)))
            continue;
        // setProperty() with an undeclared name would silently add a dynamic property to the
        // widget, so the meta-object is asked first.
        if (widget->metaObject()->indexOfProperty(property) >= 0)
            widget->setProperty(property, value);
        passDown(*widget, property, value, buttons);
    }
}

} // namespace

LQTableViewCell::LQTableViewCell(QWidget* parent) : LQView(parent) {}

LQLabel* LQTableViewCell::textLabel() {
    if (!label_) {
        const auto style = LQStyle::currentStyle();
        label_ = new LQLabel(this);
        label_->setFont(style->F12);
        // The colour is kept beside the label so that viewDidChangeStyle() can tell the style's
        // colour from one set from outside.
        label_->setTextColor(labelColor_ = style->CB0);
        label_->setHighlightedTextColor(Qt::white);
        // A label made while the row is already highlighted has missed the passDown() of that
        // change, so it gets the state here.
        label_->setHighlighted(highlighted_);
        label_->show();
        layoutSubviews();
    }
    return label_;
}

LQImageView* LQTableViewCell::imageView() {
    if (!image_) {
        image_ = new LQImageView(this);
        image_->show();
        layoutSubviews();
    }
    return image_;
}

void LQTableViewCell::setImageRatio(double value) {
    ratio_ = value;
    layoutSubviews();
}

void LQTableViewCell::setAccessoryView(QWidget* view) {
    // Setting the present view again must end here, or the next step would delete the very view
    // that is to be kept.
    if (view == accessory_)
        return;
    delete std::exchange(accessory_, view);
    if (view) {
        view->setParent(this);
        view->show();
    }
    layoutSubviews();
}

// Takes the field by reference so that both backgrounds share one way of changing owner. The field
// holds the new view before the old one is destroyed.
void LQTableViewCell::replaceBackground(QWidget*& background, QWidget* view) {
    if (view == background)
        return;
    delete std::exchange(background, view);
    if (!view)
        return;
    view->setParent(this);
    // The background covers the whole row, so it must let the mouse through and lie beneath the
    // other children.
    view->setAttribute(Qt::WA_TransparentForMouseEvents);
    view->lower();
    view->setGeometry(rect());
}

void LQTableViewCell::setHighlightedBackgroundView(QWidget* view) {
    replaceBackground(highlightedBackground_, view);
    if (view)
        view->setVisible(highlighted_);
}

void LQTableViewCell::setSelectedBackgroundView(QWidget* view) {
    replaceBackground(selectedBackground_, view);
    if (view)
        view->setVisible(selected_);
}

void LQTableViewCell::setHighlighted(bool value) {
    if (highlighted_ == value)
        return;
    highlighted_ = value;
    if (highlightedBackground_)
        highlightedBackground_->setVisible(value);
    passDown(*this, "highlighted", value, Buttons::Skipped);
}

void LQTableViewCell::setSelected(bool value) {
    if (selected_ == value)
        return;
    // Comes before the selection is passed down, so the views inside hear that the highlight is
    // gone before they hear that they are selected.
    if (value)
        setHighlighted(false);
    selected_ = value;
    if (selectedBackground_)
        selectedBackground_->setVisible(value);
    passDown(*this, "selected", value, Buttons::Included);
}

void LQTableViewCell::viewDidChangeStyle() {
    // A colour that the owner chose stays.
    if (label_ && label_->textColor() == labelColor_)
        label_->setTextColor(labelColor_ = LQStyle::currentStyle()->CB0);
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

// The order matters: the picture pushes the left limit inwards, the accessory the right one, and
// the label takes what remains, with a width of 0 if they meet.
void LQTableViewCell::layoutSubviews() {
    int left = margin;
    int right = width() - margin;
    for (QWidget* const background : {highlightedBackground_, selectedBackground_})
        if (background)
            background->setGeometry(rect());
    if (image_) {
        const int side = std::max(0, height() - 2 * imageInset);
        // A row 44 high gives a side of 30. With a ratio of 1.5 the picture is 45 wide and covers
        // x 16 to 60, so the label starts at 61 + 8 = 69.
        image_->setGeometry(margin, imageInset, qRound(side * (ratio_ > 0 ? ratio_ : 1)), side);
        left = image_->geometry().right() + 1 + gap;
    }
    if (accessory_) {
        if (!accessory_->testAttribute(Qt::WA_Resized))
            accessory_->resize(accessory_->sizeHint());
        accessory_->move(right - accessory_->width(), (height() - accessory_->height()) / 2);
        right = accessory_->x() - gap;
    }
    if (label_)
        label_->setGeometry(left, 0, std::max(0, right - left), height());
}
