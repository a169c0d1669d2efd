/*
 * Paints a tint over its area and, where the platform can, has what lies behind the window
 * blurred. The setters store a value and call updateBlur() or updateOverlay(); the first ends in
 * the second, because the tint depends on whether the blur worked. Showing, hiding and resizing
 * renew the blur.
 */
#include "LQBlurView.h"

#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/WindowEffects.h"

#include <QMouseEvent>

LQBlurView::LQBlurView(QWidget* parent) : LQView(parent) {}

LQBlurView* LQBlurView::insertInto(QWidget* view, bool blursBehindWindow) {
    auto* const blur = new LQBlurView(view);
    blur->setAttribute(Qt::WA_TransparentForMouseEvents);
    blur->setBlursBehindWindow(blursBehindWindow);
    QColor night = LQStyle::darkStyle().CC1;
    night.setAlphaF(0.7f);
    blur->setDarkOverlayColor(night);
    blur->setGeometry(view->rect());
    // Below the views already there, so that it serves as their background; the filter keeps it at
    // the size of view.
    blur->lower();
    blur->show();
    view->installEventFilter(blur);
    return blur;
}

bool LQBlurView::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize && watched == parent())
        setGeometry(parentWidget()->rect());
    // Only watches: the event still has to reach the view.
    return false;
}

void LQBlurView::setTranslucent(bool value) {
    translucent_ = value;
    updateBlur();
}

void LQBlurView::setDark(bool value) {
    dark_ = value;
    updateOverlay();
}

void LQBlurView::setBlursBehindWindow(bool value) {
    behindWindow_ = value;
    updateBlur();
}

void LQBlurView::setOverlayColor(const QColor& color) {
    overlayColor_ = color;
    updateOverlay();
}

void LQBlurView::setDarkOverlayColor(const QColor& color) {
    darkOverlayColor_ = color;
    updateOverlay();
}

void LQBlurView::viewDidChangeStyle() {
    updateOverlay();
}

void LQBlurView::updateBlur() {
    // Otherwise an empty region is passed, which is how hiding takes the blur away.
    const bool blurs = translucent_ && behindWindow_ && isVisible();
    isBlurred_ =
        platform::blurBehind(this, blurs ? LQWindow::roundedRegion(rect(), cornerRadius()) : QRegion());
    updateOverlay();
}

void LQBlurView::updateOverlay() {
    const bool night = dark_ || LQStyle::currentStyle()->isNight;
    QColor color = night ? darkOverlayColor_ : overlayColor_;
    if (translucent_) {
        // The tint alone would leave white texts on whatever is behind the window.
        const QColor ground = night ? LQStyle::darkStyle().CC1 : LQStyle::lightStyle().CC1;
        // An invalid color counts as fully clear, which leaves just the ground.
        const float part = color.isValid() ? color.alphaF() : 0;
        const auto mix = [part](float over, float under) { return over * part + under * (1 - part); };
        // A tint of alpha 0.7 stays at 0.7 over a blur and rises to 0.9 without one; a tint of
        // 0.95 keeps its alpha in both cases.
        color =
            QColor::fromRgbF(mix(color.redF(), ground.redF()), mix(color.greenF(), ground.greenF()),
                             mix(color.blueF(), ground.blueF()), std::max(part, isBlurred_ ? 0.7f : 0.9f));
    }
    setBackgroundColor(color);
}

void LQBlurView::mousePressEvent(QMouseEvent* event) {
    event->accept();
}

void LQBlurView::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    if (isVisible())
        updateBlur();
}

void LQBlurView::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    updateBlur();
}

void LQBlurView::hideEvent(QHideEvent* event) {
    LQView::hideEvent(event);
    updateBlur();
}
