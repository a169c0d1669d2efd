#include "GalleryPage.h"
#include "Style/LQStyle.h"
#include "Utils/LQImageUtils.h"
#include "View/Base/LQBlurView.h"
#include "View/HUD/LQSpinner.h"
#include "View/Image/LQImageView.h"

#include <QPainter>

namespace {

QImage cover() {
    QImage image = LQImageUtils::imageWithColor(Qt::black, {96, 96}, 0);
    QPainter painter(&image);
    QLinearGradient sky(0, 0, 96, 96);
    sky.setColorAt(0, QColor(0x3b1d60));
    sky.setColorAt(1, QColor(0xff7a45));
    painter.fillRect(QRect(0, 0, 96, 96), sky);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0xffe3c2));
    painter.drawEllipse(QPointF(60, 44), 17, 17);
    return image;
}

LQImageView* picture(const std::function<void(LQImageView&)>& change = {}) {
    auto* const view = sized(96, 96, new LQImageView(cover()));
    if (change)
        change(*view);
    return view;
}

const GalleryPage images("images", [](GalleryRows& rows) {
    rows.add("Plain, level 2, rounded", {picture(), picture([](auto& view) { view.setCornerLevel(2); }),
                                         picture([](auto& view) { view.setRounded(true); })});
    rows.add("Overlay, tint, blur",
             {picture([](auto& view) { view.setOverlayColor(QColor(0, 0, 0, 100)); }),
              picture([](auto& view) {
                  view.setImage(LQImageUtils::imageNamed("ic-refresh"));
                  view.setTintColor(LQStyle::currentStyle()->CA0);
                  view.setBackgroundColor(LQStyle::currentStyle()->CC3);
              }),
              picture([](auto& view) { view.setImage(LQImageUtils::stackBlur(cover(), 12)); })});
    auto* const spinner = new LQSpinner;
    spinner->setColor(LQStyle::currentStyle()->CB1);
    rows.add("Spinner", {spinner});
    auto* const dark = sized(160, 60, new LQBlurView);
    dark->setDark(true);
    dark->setCornerRadius(4);
    rows.add("Blur view, dark one", {sized(160, 60, new LQBlurView), dark});
});

} // namespace
