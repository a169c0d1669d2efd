#include "LQWindowControlView.h"

#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QEnterEvent>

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
    : LQView(parent), closeButton(addButton(QStringLiteral("关闭"), &LQWindowControlView::onClose)),
      minimalButton(addButton(QStringLiteral("最小化"), &LQWindowControlView::onMinimal)),
      zoomButton(addButton(QStringLiteral("缩放"), &LQWindowControlView::onZoom)) {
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
    closeButton->setImage(LQImageUtils::imageNamed(close));
    minimalButton->setImage(LQImageUtils::imageNamed(minimal));
    zoomButton->setImage(LQImageUtils::imageNamed(zoom));
}

void LQWindowControlView::updateIconsForActive(bool active) {
    zoomsToFullScreen = false;
    if (active) {
        setIcons(QStringLiteral("window_close_normal"), QStringLiteral("window_minimal_normal"),
                 QStringLiteral("window_maximal_normal"));
        return;
    }
    QImage image = LQImageUtils::imageNamed(QStringLiteral("window_control_btn_nofocus"));
    if (LQStyle::currentStyle()->isNight)
        image = LQImageUtils::imageWithTintColor(image, LQStyle::currentStyle()->CB3);
    for (LQButton* const button : {closeButton, minimalButton, zoomButton})
        button->setImage(image);
}

void LQWindowControlView::viewDidChangeStyle() {
    if (!isApplicationActive())
        updateIconsForActive(false);
}

void LQWindowControlView::enterEvent(QEnterEvent* event) {
    LQView::enterEvent(event);
    zoomsToFullScreen = QGuiApplication::keyboardModifiers() != Qt::AltModifier;
    setIcons(QStringLiteral("window_close_hover"), QStringLiteral("window_minimal_hover"),
             zoomsToFullScreen ? QStringLiteral("window_fullscreen_hover")
                               : QStringLiteral("window_maximal_hover"));
}

void LQWindowControlView::leaveEvent(QEvent* event) {
    LQView::leaveEvent(event);
    updateIconsForActive(true);
}

void LQWindowControlView::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    const int top = (height() - buttonSide) / 2;
    closeButton->setGeometry(0, top, buttonSide, buttonSide);
    minimalButton->setGeometry((width() - buttonSide) / 2, top, buttonSide, buttonSide);
    zoomButton->setGeometry(width() - buttonSide, top, buttonSide, buttonSide);
}

void LQWindowControlView::onClose() {
    if (!closeFeature() || closeFeature()() == 1)
        window()->close();
    else
        QApplication::quit();
}

void LQWindowControlView::onMinimal() {
    window()->showMinimized();
}

void LQWindowControlView::onZoom() {
    const Qt::WindowState change = zoomsToFullScreen ? Qt::WindowFullScreen : Qt::WindowMaximized;
    window()->setWindowState(window()->windowState() ^ change);
    if (zoomsToFullScreen)
        updateIconsForActive(true);
}
