#include "LQWindowControlView.h"

#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QEnterEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int buttonSide = 16;

std::function<quint64()>& closeFeature() {
    static std::function<quint64()> setting;
    return setting;
}

bool isApplicationActive() {
    return QGuiApplication::applicationState() == Qt::ApplicationActive;
}

} // namespace

LQWindowControlView::LQWindowControlView(QWidget* parent)
    : LQView(parent), closeButton_(addButton(u"关闭"_s, &LQWindowControlView::onClose)),
      minimalButton_(addButton(u"最小化"_s, &LQWindowControlView::onMinimal)),
      zoomButton_(addButton(u"缩放"_s, &LQWindowControlView::onZoom)) {
    updateIconsForActive(true);
    connect(qApp, &QGuiApplication::applicationStateChanged, this,
            [this] { updateIconsForActive(isApplicationActive()); });
}

void LQWindowControlView::registerCloseFeature(std::function<quint64()> setting) {
    closeFeature() = std::move(setting);
}

LQButton* LQWindowControlView::addButton(const QString& accessibleName,
                                         void (LQWindowControlView::*action)()) {
    auto* const button = new LQButton(this);
    button->setImagePosition(LQButton::ImageOnly);
    button->setAccessibleName(accessibleName);
    // The window manager's keys do the same from everywhere.
    button->setFocusPolicy(Qt::NoFocus);
    button->setCursor(Qt::ArrowCursor);
    connect(button, &LQButton::clicked, this, action);
    return button;
}

void LQWindowControlView::setIcons(const QString& close, const QString& minimal, const QString& zoom) {
    closeButton_->setImage(LQImageUtils::imageNamed(close));
    minimalButton_->setImage(LQImageUtils::imageNamed(minimal));
    zoomButton_->setImage(LQImageUtils::imageNamed(zoom));
}

void LQWindowControlView::updateIconsForActive(bool active) {
    zoomsToFullScreen_ = false;
    if (active) {
        setIcons(u"window_close_normal"_s, u"window_minimal_normal"_s, u"window_maximal_normal"_s);
        return;
    }
    QImage image = LQImageUtils::imageNamed(u"window_control_btn_nofocus"_s);
    if (LQStyle::currentStyle()->isNight)
        image = LQImageUtils::imageWithTintColor(image, LQStyle::currentStyle()->CB3);
    for (LQButton* const button : {closeButton_, minimalButton_, zoomButton_})
        button->setImage(image);
}

void LQWindowControlView::viewDidChangeStyle() {
    if (!isApplicationActive())
        updateIconsForActive(false);
}

void LQWindowControlView::enterEvent(QEnterEvent* event) {
    LQView::enterEvent(event);
    zoomsToFullScreen_ = QGuiApplication::keyboardModifiers() != Qt::AltModifier;
    setIcons(u"window_close_hover"_s, u"window_minimal_hover"_s,
             zoomsToFullScreen_ ? u"window_fullscreen_hover"_s : u"window_maximal_hover"_s);
}

void LQWindowControlView::leaveEvent(QEvent* event) {
    LQView::leaveEvent(event);
    updateIconsForActive(true);
}

// The window that a button has closed doesn't hear of the pointer's leaving.
void LQWindowControlView::hideEvent(QHideEvent* event) {
    LQView::hideEvent(event);
    updateIconsForActive(true);
}

void LQWindowControlView::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    const int top = (height() - buttonSide) / 2;
    closeButton_->setGeometry(0, top, buttonSide, buttonSide);
    minimalButton_->setGeometry((width() - buttonSide) / 2, top, buttonSide, buttonSide);
    zoomButton_->setGeometry(width() - buttonSide, top, buttonSide, buttonSide);
}

void LQWindowControlView::onClose() {
    if (!closeFeature() || closeFeature()() == 1)
        window()->close();
    else
        QApplication::quit();
}

void LQWindowControlView::onMinimal() {
    platform::changeState(window(), Qt::WindowMinimized, true);
}

void LQWindowControlView::onZoom() {
    const Qt::WindowState change = zoomsToFullScreen_ ? Qt::WindowFullScreen : Qt::WindowMaximized;
    platform::changeState(window(), change, !(window()->windowState() & change));
    if (zoomsToFullScreen_)
        updateIconsForActive(true);
}
