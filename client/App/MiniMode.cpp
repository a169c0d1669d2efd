#include "MiniMode.h"

#include "Main/Window/LQMainWindow.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/MainThread.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QScreen>

using namespace std::chrono_literals;

MiniMode::MiniMode(LQMainWindow& mainWindow, std::function<QWidget*()> makeMiniPlayer)
    : mainWindow_(mainWindow), makeMiniPlayer_(std::move(makeMiniPlayer)) {
    LQWindow::afterChangeOfScreens(this, [this] { fitOnScreens(); });
    // When only a panel has come, grown or gone, a window that fits stays where it was put.
    const auto fitIfTooLarge = [this] {
        mainWindow_.chooseLeastSize();
        bringWithinReach(currentWindow());
    };
    LQWindow::afterChangeOfScreens(this, fitIfTooLarge, &QScreen::availableGeometryChanged);
    connect(&mainWindow_, &LQMainWindow::restored, this, [this] {
        // Once the desktop has put it back.
        platform::runOnMainThreadAfter(500ms, this, [this] { bringWithinReach(mainWindow_); });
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
    // Its size may be of a larger screen.
    const QSize room = window.screen()->availableSize();
    if (!mainWindow_.fillsScreen() && window.size().boundedTo(room) != window.size())
        LQWindow::fitOnScreen(window);
}

void MiniMode::fitOnScreens() {
    mainWindow_.chooseLeastSize();
    if (!mainWindow_.fillsScreen())
        LQWindow::fitOnScreen(mainWindow_);
    if (miniWindow_)
        LQWindow::fitOnScreen(*miniWindow_);
}

QWidget& MiniMode::currentWindow() const {
    if (on_)
        return *miniWindow_;
    return mainWindow_;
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
