/*
 * Picks names of badge pictures and a level text from a user's state, then measures and paints
 * them. The setters store strings and ask for a new layout and a repaint. sizeHint and paintEvent
 * both work from those strings alone, so a change to the widths in one has to be made in the
 * other.
 */
#include "LQUserIdentifiesView.h"

#include "Account/LQUser.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int badge = 16, gap = 4, marginRight = 8;
const QString wideBadge = u"ic-orvix"_s; // three times as wide as the others

} // namespace

// In both chains the first match wins: an official who is also a star shows as official, and the
// wide badge goes before the other memberships. A null name means no badge and takes no room.
void LQUserIdentifiesView::setUser(const LQUser& user) {
    identity_ = user.isOfficial()   ? u"user-official"_s
                : user.isStar()     ? u"ic-star"_s
                : user.isMusician() ? u"ic-musician"_s
                : user.isTalent()   ? u"ic-talent"_s
                                    : QString();
    membership_ = user.isUlvoOrvix()   ? wideBadge
                  : user.isSuperVip()  ? u"ic-svip"_s
                  : user.isTryingVip() ? u"ic-tvip"_s
                  : user.isVip()       ? u"ic-vip"_s
                                       : QString();
    updateGeometry();
    update();
}

// With an identity and the wide badge this gives 2 * 16 + 4 + 32 + 8 = 76. With no badge the right
// margin goes too, so nothing is left after the name.
QSize LQUserIdentifiesView::sizeHint() const {
    const int badges = int(!identity_.isNull()) + int(!membership_.isNull());
    if (badges == 0)
        return {0, badge};
    const int wider = membership_ == wideBadge ? 2 * badge : 0;
    return {badges * badge + (badges - 1) * gap + wider + marginRight, badge};
}

void LQUserIdentifiesView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    int x = 0;
    const int y = (height() - badge) / 2;
    if (!identity_.isNull()) {
        painter.drawImage(QRect(x, y, badge, badge), LQImageUtils::imageNamed(identity_));
        x += badge + gap;
    }
    if (!membership_.isNull()) {
        const int width = membership_ == wideBadge ? 3 * badge : badge;
        painter.drawImage(QRect(x, y, width, badge), LQImageUtils::imageNamed(membership_));
    }
}

// Zero and negative levels leave the text empty, which makes the plate zero wide and unpainted.
// The font is set here because sizeHint measures with it.
void LQUserLevelView::setLevel(qint64 level) {
    text_ = level > 0 ? u"LV%1"_s.arg(level) : QString();
    setFont(LQStyle::boldFontWithSize(10));
    setAccessibleName(level > 0 ? u"等级%1"_s.arg(level) : QString());
    updateGeometry();
    update();
}

QSize LQUserLevelView::sizeHint() const {
    return {text_.isEmpty() ? 0 : fontMetrics().horizontalAdvance(text_) + 10, badge};
}

void LQUserLevelView::paintEvent(QPaintEvent*) {
    if (text_.isEmpty())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(LQStyle::currentStyle()->CL2);
    painter.drawRoundedRect(rect(), 3, 3);
    painter.setPen(LQStyle::currentStyle()->CB1);
    painter.drawText(rect(), Qt::AlignCenter, text_);
}
