/*
 * Lays out and colours one row of a popover's list: a text, an optional small image right after it
 * and a check mark at the right edge. bindData() stores the view model, which the later steps
 * read, then places and colours the children. Changes of highlight, selection and style end in
 * updateLook(), which works out the look from the present state.
 */
#include "LQPopoverTableCell.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

LQPopoverTableCell::LQPopoverTableCell(QWidget* parent)
    : LQTableViewCell(parent), highlight_(new LQView), label_(new LQLabel(this)),
      iconImageView_(new LQImageView(this)),
      selectIndicator_(new LQImageView(LQImageUtils::imageNamed(u"common-item-checked"_s), this)) {
    iconImageView_->setImageSize({16, 16});
    highlight_->setCornerRadius(2);
    selectIndicator_->setHighlightedImage(
        LQImageUtils::imageWithTintColor(selectIndicator_->image(), Qt::white));
    setHighlightedBackgroundView(highlight_);
}

void LQPopoverTableCell::bindData(const LQPopoverTableCellVM& viewModel) {
    viewModel_ = viewModel;
    label_->setText(viewModel.text);
    setAccessibleName(viewModel.text);
    const bool hasImage = !viewModel.imageName.isEmpty();
    const bool isAddress = viewModel.imageName.startsWith("http"_L1, Qt::CaseInsensitive);
    // A name that isn't an address clears the URL, so that a reused cell doesn't keep the former
    // row's one.
    iconImageView_->setImageUrl(isAddress ? viewModel.imageName : QString());
    QImage highlighted;
    if (!isAddress) {
        const QImage image = hasImage ? LQImageUtils::imageNamed(viewModel.imageName) : QImage();
        iconImageView_->setImage(image);
        highlighted = viewModel.highlightedImage.isNull() ? LQImageUtils::imageWithTintColor(image, Qt::white)
                                                          : viewModel.highlightedImage;
    }
    iconImageView_->setHighlightedImage(highlighted);
    iconImageView_->setVisible(hasImage);
    // The label's width depends on the new text, and a reused cell may keep its size, so no resize
    // can be counted on to place the children.
    layoutSubviews();
    updateLook();
}

void LQPopoverTableCell::setHighlighted(bool value) {
    // Filtered before the base class gets it, so that isHighlighted() doesn't turn a disabled
    // row's text white in updateLook().
    LQTableViewCell::setHighlighted(value && !viewModel_.disabled);
    updateLook();
}

void LQPopoverTableCell::setSelected(bool value) {
    LQTableViewCell::setSelected(value);
    updateLook();
}

void LQPopoverTableCell::viewDidChangeStyle() {
    LQTableViewCell::viewDidChangeStyle();
    QFont font = LQStyle::currentStyle()->F12;
    font.setWeight(QFont::Normal);
    label_->setFont(font);
    updateLook();
}

void LQPopoverTableCell::updateLook() {
    const auto style = LQStyle::currentStyle();
    highlight_->setBackgroundColor(style->CA0);
    label_->setTextColor(isHighlighted() ? Qt::white : viewModel_.disabled ? style->CB1 : style->CB0);
    selectIndicator_->setTintColor(style->CA0);
    selectIndicator_->setVisible(isSelected());
}

void LQPopoverTableCell::layoutSubviews() {
    LQTableViewCell::layoutSubviews();
    const int middle = height() / 2;
    const int right = width() - 9 - 16;
    selectIndicator_->setGeometry(right, middle - 8, 16, 16);
    // A long text leaves room for the image and the check mark: in a width of 200, `right` is 175
    // and the text gets at most 146, so the image spans 159 to 175.
    const int textWidth = std::min(label_->sizeHint().width(), right - 16 - 8 - 5);
    label_->setGeometry(8, middle - 12, textWidth, 24);
    iconImageView_->setGeometry(8 + textWidth + 5, middle - 8, 16, 16);
}
