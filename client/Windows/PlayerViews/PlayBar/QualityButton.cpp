/*
 * Draws a toolbar button whose title is a quality or the word for a local song, inside a thin
 * rounded frame. Both setters end in show(), which keeps the title and the accessible name in
 * step.
 */
#include "QualityButton.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

QualityButton::QualityButton(QWidget* parent) : LQToolbarButton(parent) {
    setImagePosition(ImageLeft);
    setToolTip(u"歌曲品质"_s);
    QFont font = LQStyle::currentStyle()->F10;
    font.setWeight(QFont::Medium);
    setFont(font);
    show(u"SQ"_s);
}

void QualityButton::setQuality(qint64 quality) {
    const QString texts[] = {u"标准"_s, u"HQ"_s, u"SQ"_s};
    // The codes begin at 2 and the array at 0, so 3 picks texts[1], "HQ"; the test also keeps the
    // index within the array.
    if (quality >= 2 && quality <= 4)
        show(texts[quality - 2]);
}

void QualityButton::setLocal() {
    show(u"本地"_s);
}

void QualityButton::show(const QString& text) {
    setTitle(text);
    setAccessibleName(u"歌曲品质："_s + text);
}

void QualityButton::paintEvent(QPaintEvent* event) {
    LQButton::paintEvent(event);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isDown() ? 0.6 : 1);
    painter.setPen(QPen(currentTitleColor(), 1));
    if (isHovered() && isEnabled()) {
        QColor ground = currentTitleColor();
        ground.setAlphaF(0.08f);
        painter.setBrush(ground);
    }
    // The half pixel puts the 1 px pen on pixel centres, which keeps the lines sharp: a width of
    // 40 gives x from 5.5 to 34.5.
    painter.drawRoundedRect(QRectF((width() - 30) / 2.0 + 0.5, (height() - 16) / 2.0 + 0.5, 29, 15), 3, 3);
}
