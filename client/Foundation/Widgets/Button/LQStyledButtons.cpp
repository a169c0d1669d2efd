/*
 * Gives the button's variants their colours and measures. viewDidChangeStyle() reads the current
 * style and passes its colours to LQButton's setters, asking the prefers methods for those that
 * set one variant apart from another.
 */
#include "LQStyledButtons.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

LQPrimaryButton::LQPrimaryButton(QWidget* parent) : LQPrimaryButton(QString(), parent) {}

LQPrimaryButton::LQPrimaryButton(const QString& title, QWidget* parent) : LQButton(title, parent) {
    setCornerRadius(4);
    setImageHugTitleSpacing(8);
}

QColor LQPrimaryButton::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CA0;
}

QColor LQPrimaryButton::prefersTitleColor() const {
    return LQStyle::currentStyle()->CW2;
}

void LQPrimaryButton::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    setBackgroundColor(prefersBackgroundColor());
    setTitleColor(prefersTitleColor());
    // A pressed title doesn't fall back to the normal colour and would be drawn in the palette's,
    // so it is set as well. A pressed background does fall back.
    setHighlightedTitleColor(prefersTitleColor());
    setDisabledBackgroundColor(style->CC3);
    setDisabledTitleColor(style->CB2);
}

QSize LQPrimaryButton::sizeHint() const {
    const QSize content = LQButton::sizeHint();
    // Adds 16 on the left and right and 4 above and below, with a height of at least 32: a content
    // of 40 by 15 gives 72 by 32, one of 40 by 30 gives 72 by 38.
    return {content.width() + 32, std::max(content.height() + 8, 32)};
}

QColor LQSecondaryButton::prefersBackgroundColor() const {
    return LQStyle::currentStyle()->CC3;
}

QColor LQSecondaryButton::prefersTitleColor() const {
    return LQStyle::currentStyle()->CB0;
}

void LQTertiaryButton::setTintsImageWithThemeColor(bool tints) {
    tintsImage_ = tints;
    update();
}

QImage LQTertiaryButton::currentImage() const {
    const QImage image = LQPrimaryButton::currentImage();
    // Uses the title's colour for the present state, so the picture changes along with the text.
    return tintsImage_ ? LQImageUtils::imageWithTintColor(image, currentTitleColor()) : image;
}

QColor LQTertiaryButton::prefersBackgroundColor() const {
    return Qt::transparent;
}

QColor LQTertiaryButton::prefersTitleColor() const {
    return LQStyle::currentStyle()->CB0;
}

void LQTertiaryButton::viewDidChangeStyle() {
    LQPrimaryButton::viewDidChangeStyle();
    // Has to follow the call above, which sets a visible colour for the disabled state.
    setDisabledBackgroundColor(Qt::transparent);
}
