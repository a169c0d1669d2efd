#include "MiniMode.h"

#include <QGuiApplication>
#include <QScreen>

MiniMode::MiniMode(QWidget& mainWindow, std::function<QWidget*()> makeMiniPlayer)
    : mainWindow_(mainWindow), makeMiniPlayer_(std::move(makeMiniPlayer)) {}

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
    bringUp(on_ ? *miniWindow_ : mainWindow_);
}

void MiniMode::enterOrExit(bool hasSong) {
    if (on_) {
        miniWindow_->hide();
        on_ = false;
        return showCurrentWindow();
    }
    if (!miniWindow_) {
        miniWindow_.reset(makeMiniPlayer_());
        if (!miniWindow_)
            return;
        miniWindow_->setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
        miniWindow_->setMinimumSize(320, 60);
    }
    if (!hasSong)
        return;
    QList<QRect> screens;
    for (const QScreen* const screen : QGuiApplication::screens())
        screens << screen->geometry();
    if (!isWithinReach(miniWindow_->geometry(), screens))
        miniWindow_->move(mainWindow_.screen()->availableGeometry().center() - miniWindow_->rect().center());
    mainWindow_.hide();
    on_ = true;
    showCurrentWindow();
}
