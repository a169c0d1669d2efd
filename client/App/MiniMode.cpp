#include "MiniMode.h"

#include "Main/Window/LQMainWindow.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Window/LQWindow.h"
#include "Widgets/Window/WindowPlace.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>

MiniMode::MiniMode(LQMainWindow& mainWindow, std::function<QWidget*()> makeMiniPlayer)
    : mainWindow_(mainWindow), makeMiniPlayer_(std::move(makeMiniPlayer)) {}

MiniMode::~MiniMode() = default;

bool MiniMode::isVisible() const {
    return miniWindow_ && miniWindow_->isVisible();
}

QWidget& MiniMode::currentWindow() const {
    if (on_)
        return *miniWindow_;
    return mainWindow_;
}

void MiniMode::showCurrentWindow() {
    QWidget& window = currentWindow();
    if (!QGuiApplication::screenAt(window.geometry().center()))
        window.hide(); // comes up where it can be seen
    platform::changeState(&window, Qt::WindowMinimized, false);
    window.show();
    platform::bringToFront(&window);
    LQToast::expectKeyboard(); // a message about an opened file may come first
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
        miniWindow_->setFixedSize(miniWindow_->size()); // tiling window managers let such ones float
        miniWindow_->centerOn(nullptr);
        new WindowPlace(miniWindow_.get());
    }
    mainWindow_.close(); // hidden only, it would come back without filling the screen
    on_ = true;
    showCurrentWindow();
}
