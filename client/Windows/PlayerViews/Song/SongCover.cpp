#include "SongCover.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

using namespace Qt::StringLiterals;

SongCover::SongCover(QWidget* parent) : LQImageView(parent) {
    setImageScaling(ScaleToFill);
}

void SongCover::viewDidChangeStyle() {
    setBackgroundColor(style().CC4);
}

void SongCover::showCover(const QString& address) {
    if (address != imageUrl())
        setImage({});
    setImageUrl(address);
}

void SongCover::setAlwaysDark() {
    isAlwaysDark_ = true;
    viewDidChangeStyle();
}

const LQStyle& SongCover::style() const {
    static const LQStyle dark = LQStyle::darkStyle();
    return isAlwaysDark_ ? dark : *LQStyle::currentStyle();
}

void SongCover::paintEvent(QPaintEvent* event) {
    LQImageView::paintEvent(event);
    if (!image().isNull())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const double side = std::min(std::max(24.0, height() / 4.0), height() * 0.6);
    painter.drawImage(
        QRectF((width() - side) / 2, (height() - side) / 2, side, side),
        LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(u"song-note"_s, int(side)), style().CB2));
}
