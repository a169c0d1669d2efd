/*
 * Gives a settings section its fixed size, with a title above a content area for subclasses to
 * fill, and makes button titles in two colours.
 */
#include "LQSettingComponentView.h"

#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

LQSettingComponentView::LQSettingComponentView(int height, QWidget* parent)
    : QWidget(parent), titleLabel_(new LQPrimaryLabel(this)), contentView_(new QWidget(this)) {
    setFixedSize(width, height + overhang);
    titleLabel_->setFont(LQStyle::currentStyle()->FB16);
    titleLabel_->setGeometry(40, 20, width - 80, 18);
    // Below the title's 48 the content takes the rest: a height of 120 leaves it 72 and the
    // overhang.
    contentView_->setGeometry(40, 48, width - 80, height + overhang - 48);
}

void LQSettingComponentView::setTitle(const QString& text) {
    titleLabel_->setText(text);
}

LQAttributedString LQSettingComponentView::makeButtonTitle(const QString& title, const QString& subtitle) {
    const auto style = LQStyle::currentStyle();
    QTextCharFormat format;
    format.setFont(style->F14);
    format.setForeground(style->CB1);
    // The second colour starts at the subtitle: after a title of 8 characters, at position 8.
    return LQAttributedString(title + subtitle).add(format).addColor(style->CB2, int(title.size()));
}
