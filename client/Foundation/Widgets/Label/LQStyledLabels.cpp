/*
 * Takes label colours from the current style in viewDidChangeStyle(), so that running it again
 * fetches them anew.
 */
#include "LQStyledLabels.h"

#include "Widgets/Style/LQStyle.h"

void LQPrimaryLabel::viewDidChangeStyle() {
    setTextColor(LQStyle::currentStyle()->CB0);
}

void LQSecondaryLabel::viewDidChangeStyle() {
    setTextColor(LQStyle::currentStyle()->CB1);
}

LQPrimaryLinkLabel::LQPrimaryLinkLabel(QWidget* parent) : LQPrimaryLinkLabel(QString(), parent) {}

LQPrimaryLinkLabel::LQPrimaryLinkLabel(const QString& text, QWidget* parent) : LQLinkLabel(text, parent) {
    setUnderlinesWhenHover(false);
    // Set after LQLabel's constructor has chosen F12, and so replaces it. LQSecondaryLinkLabel
    // inherits this font and the missing underline.
    setFont(LQStyle::currentStyle()->F14);
}

void LQPrimaryLinkLabel::viewDidChangeStyle() {
    setTextColor(LQStyle::currentStyle()->CB0);
    setHoverTextColor(LQStyle::currentStyle()->CA0);
}

void LQSecondaryLinkLabel::viewDidChangeStyle() {
    setTextColor(LQStyle::currentStyle()->CB1);
    setHoverTextColor(LQStyle::currentStyle()->CA0);
}

void LQTertiaryLinkLabel::viewDidChangeStyle() {
    setTextColor(LQStyle::currentStyle()->CLK1);
}

QColor LQTertiaryLinkLabel::shownColor() const {
    // Being disabled goes before hover, highlight and text colour alike.
    return isEnabled() ? LQLinkLabel::shownColor() : LQStyle::currentStyle()->CB0;
}
