#include "MiniMode.h"

#include <QGuiApplication>
#include <QScreen>

MiniMode::MiniMode(QWidget& mainWindow, std::function<QWidget*()> makeMiniPlayer)
    : mainWindow(mainWindow), makeMiniPlayer(std::move(makeMiniPlayer)) {}

MiniMode::~MiniMode() = default;

bool MiniMode::isWithinReach(const QRect& window, const QList<QRect>& screens) {
    return std::ranges::any_of(screens, [&](const QRect& screen) {
        const QRect seen = screen & window;
        return 2 * seen.width() >= window.width() && 2 * seen.height() >= window.height();
    });
}

void MiniMode::bringUp(QWidget& window) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
}

void MiniMode::showCurrentWindow() {
    bringUp(on ? *miniWindow : mainWindow);
}

void MiniMode::enterOrExit(bool hasSong) {
    if (on) {
        miniWindow->hide();
        on = false;
        return showCurrentWindow();
    }
    if (!miniWindow) {
        miniWindow.reset(makeMiniPlayer());
        if (!miniWindow)
            return;
        miniWindow->setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
        miniWindow->setMinimumSize(320, 60);
    }
    if (!hasSong)
        return;
    QList<QRect> screens;
    for (const QScreen* const screen : QGuiApplication::screens())
        screens << screen->geometry();
    if (!isWithinReach(miniWindow->geometry(), screens))
        miniWindow->move(mainWindow.screen()->availableGeometry().center() - miniWindow->rect().center());
    mainWindow.hide();
    on = true;
    showCurrentWindow();
}
