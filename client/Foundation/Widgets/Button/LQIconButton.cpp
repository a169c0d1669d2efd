/*
 * Paints icons in the button's title colour, so that one picture serves each state. Setting an
 * icon loads it by name and hands it to LQButton, whose paintEvent() asks currentImage() for the
 * picture, and here that is tinted first. The toolbar variant takes its colours from the current
 * style, or its resting colour from the owner.
 */
#include "LQIconButton.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {
constexpr double hoverRadius = 5;
}

LQIconButton::LQIconButton(QWidget* parent) : LQIconButton(QString(), parent) {}

LQIconButton::LQIconButton(const QString& icon, QWidget* parent) : LQButton(parent) {
    setImagePosition(ImageOnly);
    if (!icon.isEmpty())
        setIcon(icon);
}

void LQIconButton::setIcon(const QString& name) {
    setImage(LQImageUtils::imageNamed(name, iconHeight_));
}

void LQIconButton::setIconType(IconType type) {
    switch (type) {
    case Trash:
        return setIcon(u"ic-trash"_s);
    case Refresh:
        return setIcon(u"ic-refresh"_s);
    case Clear:
        return setIcon(u"ic-clear"_s);
    }
}

void LQIconButton::setHoverIcon(const QString& name) {
    setHoverImage(LQImageUtils::imageNamed(name));
}

QImage LQIconButton::currentImage() const {
    QColor color = currentTitleColor();
    if (!color.isValid()) {
        // No colour of its own for this state: the normal one, faint when disabled.
        color = titleColor();
        // A normal colour with an alpha of 1 becomes 0.4 when disabled. A press without a colour
        // of its own keeps the normal one in full.
        if (!isEnabled() && color.isValid())
            color.setAlphaF(color.alphaF() * 0.4f);
    }
    return LQImageUtils::imageWithTintColor(LQButton::currentImage(), color);
}

// Without a ground of its own, the button answers the pointer with a faint one.
void LQIconButton::paintEvent(QPaintEvent* event) {
    QColor ground = titleColor();
    // Where the base class already darkens a visible background, a second hover effect would add
    // to it.
    if (isHovered() && isEnabled() && ground.isValid() && !dimsBackgroundColorWhenHover()) {
        ground.setAlphaF(0.08f);
        // This painter has to end with the block, because LQButton::paintEvent() opens its own and
        // a widget takes only one at a time.
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ground);
        const double radius = cornerRadius() > 0 ? cornerRadius() : hoverRadius;
        painter.drawRoundedRect(rect(), radius, radius);
    }
    LQButton::paintEvent(event);
}

void LQToolbarButton::setRestingColor(const QColor& color) {
    restingColor_ = color;
    // Works the colours out anew, so the change shows without waiting for a change of style.
    viewDidChangeStyle();
}

void LQToolbarButton::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    // An invalid resting colour brings back the style's own.
    const QColor color = restingColor_.isValid() ? restingColor_ : style->CB0;
    setTitleColor(color);
    setHoverTitleColor(color);
    setDisabledTitleColor(style->CB2);
}
