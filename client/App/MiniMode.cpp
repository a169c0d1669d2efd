#include "MiniMode.h"

#include "Widgets/Window/LQWindow.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QScreen>

MiniMode::MiniMode(QWidget& mainWindow, std::function<QWidget*()> makeMiniPlayer)
    : mainWindow_(mainWindow), makeMiniPlayer_(std::move(makeMiniPlayer)) {
    LQWindow::afterLossOfScreen(this, [this] {
        if (currentWindow().isVisible())
            bringWithinReach(currentWindow());
    });
}

MiniMode::~MiniMode() = default;

bool MiniMode::isVisible() const {
    return miniWindow_ && miniWindow_->isVisible();
}

bool MiniMode::isWithinReach(const QRect& window, const QList<QRect>& screens) {
    return std::ranges::any_of(screens, [&](const QRect& screen) {
        const QRect seen = screen & window;
        return 2 * seen.width() >= window.width() && 2 * seen.height() >= window.height();
    });
}

void MiniMode::bringWithinReach(QWidget& window) const {
    QList<QRect> screens;
    for (const QScreen* const screen : QGuiApplication::screens())
        screens << screen->geometry();
    if (!isWithinReach(window.geometry(), screens))
        window.move(mainWindow_.screen()->availableGeometry().center() - window.rect().center());
}

QWidget& MiniMode::currentWindow() const {
    return on_ ? *miniWindow_ : mainWindow_;
}

void MiniMode::showCurrentWindow() {
    QWidget& window = currentWindow();
    bringWithinReach(window);
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    platform::bringToFront(&window);
}

void MiniMode::enterOrExit(bool hasSong) {
    if (on_) {
        miniWindow_->hide();
        on_ = false;
        return showCurrentWindow();
    }
    if (!hasSong)
        return;
    if (!miniWindow_) {
        miniWindow_ = std::make_unique<LQWindow>();
        miniWindow_->setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
        miniWindow_->setWindowTitle(mainWindow_.windowTitle());
        miniWindow_->setCornerRadius(3);
        miniWindow_->setContentView(makeMiniPlayer_());
        miniWindow_->centerOn(nullptr);
    }
    mainWindow_.hide();
    on_ = true;
    showCurrentWindow();
}
