/*
 * Swaps icon and accessible name with the state of the player it opens, and veils the cover on
 * hover.
 */
#include "CoverButton.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

CoverButton::CoverButton(QWidget* parent) : LQToolbarButton(parent) {
    setPresented(false);
}

void CoverButton::setPresented(bool presented) {
    setHoverIcon(presented ? u"player-fillmode-hide"_s : u"player-fillmode-show"_s);
    setAccessibleName(presented ? u"收起播放页"_s : u"展开播放页"_s);
}

void CoverButton::paintEvent(QPaintEvent* event) {
    if (isHovered() && isEnabled()) {
        QColor veil = LQStyle::currentStyle()->CC1;
        veil.setAlphaF(0.7f);
        QPainter(this).fillRect(rect(), veil);
    }
    // Painted last, so that the icon lies on the veil and not under it.
    LQButton::paintEvent(event);
}
