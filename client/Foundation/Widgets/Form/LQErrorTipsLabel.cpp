/*
 * Draws a warning picture in front of a single line of text and has new texts announced. setText()
 * decides whether there is something new to say, while sizeHint() and paintEvent() share the same
 * measures for the picture and the text beside it.
 */
#include "LQErrorTipsLabel.h"

#include "Widgets/Base/LQAnnouncement.h"
#include "Widgets/Image/LQImageUtils.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {
constexpr int iconSize = 16;
constexpr int textLeft = 20;
} // namespace

LQErrorTipsLabel::LQErrorTipsLabel(QWidget* parent) : LQLabel(parent) {
    LQSetAccessibleRole(this, QAccessible::AlertMessage);
    setTextStyle(u"F12_CE0"_s);
}

void LQErrorTipsLabel::setText(const QString& text) {
    // Compared before the base class takes the text over; a tip that is set again unchanged isn't
    // announced again.
    const bool isNew = text != this->text();
    LQLabel::setText(text);
    setAccessibleName(text);
    if (isNew && !text.isEmpty())
        LQAnnounce(this);
}

QSize LQErrorTipsLabel::sizeHint() const {
    const QSize size = LQLabel::sizeHint();
    // A text of 80 by 14 asks for 100 by 16.
    return text().isEmpty() ? size : QSize(size.width() + textLeft, std::max(size.height(), iconSize));
}

void LQErrorTipsLabel::paintEvent(QPaintEvent*) {
    if (text().isEmpty())
        return;
    QPainter painter(this);
    painter.drawImage(QRectF(0, (height() - iconSize) / 2, iconSize, iconSize),
                      LQImageUtils::imageNamed(u"common-warnning"_s));
    painter.setPen(textColor());
    const QRect place = rect().adjusted(textLeft, 0, 0, 0);
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(text(), Qt::ElideRight, place.width()));
}
