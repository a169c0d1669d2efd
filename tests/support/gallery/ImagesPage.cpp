/*
 * Shows what the image view can do with a picture, then blur views and a spinner, on the gallery's
 * "images" page. The picture is painted here, so the page needs no cover from elsewhere. A helper
 * puts it into a view, and a small function given to the helper changes that view for its place in
 * the row.
 */
#include "GalleryPage.h"
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/HUD/LQSpinner.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Style/LQStyle.h"

#include <QPainter>

namespace {

// A diagonal gradient with a sun from 43 to 77 across and 27 to 61 down. It lies off the centre,
// so cropping and mirroring can be told from the original.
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
    // An empty function counts as false, and calling it would throw.
    if (change)
        change(*view);
    return view;
}

const GalleryPage images("images", [](GalleryRows& rows) {
    rows.add("Plain, level 2, rounded", {picture(), picture([](auto& view) { view.setCornerLevel(2); }),
                                         picture([](auto& view) { view.setRounded(true); })});
    // The references in the inner function are fine because picture() calls it before returning.
    // The size given last replaces the 96 by 96 from there. A square cover in 120 by 60 separates
    // the modes: whole it is 60 by 60, while covering the width takes 120 by 120 and loses half
    // the height.
    const auto shape = [](int width, int height, LQImageView::Scaling scaling) {
        auto* const view = picture([&](auto& image) {
            image.setCornerLevel(3);
            image.setImageScaling(scaling);
            image.setBackgroundColor(LQStyle::currentStyle()->CC3);
        });
        return sized(width, height, view);
    };
    rows.add("Scaled to fit, to fill",
             {shape(120, 60, LQImageView::ScaleToFit), shape(120, 60, LQImageView::ScaleToFill),
              shape(40, 40, LQImageView::ScaleDown)});
    rows.add("Overlay, tint, blur",
             {picture([](auto& view) { view.setOverlayColor(QColor(0, 0, 0, 100)); }),
              picture([](auto& view) {
                  // Replaces the cover by an icon for the tint to colour.
                  view.setImage(LQImageUtils::imageNamed("ic-refresh"));
                  view.setTintColor(LQStyle::currentStyle()->CA0);
                  view.setBackgroundColor(LQStyle::currentStyle()->CC3);
              }),
              picture([](auto& view) { view.setImage(LQImageUtils::stackBlur(cover(), 12)); })});
    rows.add("Behind a blur",
             {picture([](auto& view) { LQBlurView::insertInto(&view, false); }), picture([](auto& view) {
                  // The returned blur view can still be changed. The first one is left as it
                  // comes, for comparison.
                  auto* const dark = LQBlurView::insertInto(&view, false);
                  dark->setDark(true);
              })});
    auto* const spinner = new LQSpinner;
    spinner->setColor(LQStyle::currentStyle()->CB1);
    rows.add("Spinner", {spinner});
});

} // namespace
