#include "LQMainContainerVC.h"

#include "Main/NavigationBar/LQNavigationVC.h"
#include "Main/Sidebar/LQMenuVC.h"
#include "PlayerViews/PlayBar.h"
#include "Widgets/Href/LQCommon.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/NotificationCenter.h"

using namespace std::chrono_literals;

namespace {

constexpr auto slideTime = 250ms;
constexpr auto toggleBurst = 100ms;
constexpr int playListWidth = 316;
constexpr int visiblePlayBar = PlayBar::barHeight - PlayBar::overlap;

} // namespace

LQMainContainerVC::LQMainContainerVC(const Parts& p, QWidget* parent)
    : LQPrimaryBackgroundView(parent), parts(p) {
    // In this order they lie over each other.
    for (QWidget* const view :
         std::initializer_list<QWidget*>{parts.menuVC, parts.contentView, parts.navigationVC, parts.playerVC})
        view->setParent(this);

    slide.setPropertyName("pos");
    slide.setDuration(int(slideTime.count()));
    slide.setEasingCurve(QEasingCurve::OutCubic);
    connect(&slide, &QAbstractAnimation::finished, this, [this] {
        if (presented)
            parts.playerVC->setBarAlpha(0);
        else
            delete std::exchange(immersivePlayerVC, nullptr);
    });
    playListToggle.setSingleShot(true);
    playListToggle.setInterval(toggleBurst);
    connect(&playListToggle, &QTimer::timeout, this, &LQMainContainerVC::debounceShowOrHiddenPlayList);
    platform::NotificationCenter::defaultCenter().addObserver(this, LQHrefDidClickNotification,
                                                              [this](const auto&) {
                                                                  if (presented)
                                                                      showOrHiddenImmersivePlayerVC();
                                                              });
}

LQMainContainerVC::~LQMainContainerVC() = default;

void LQMainContainerVC::resizeEvent(QResizeEvent*) {
    const int left = LQMenuVC::sidebarWidth;
    parts.menuVC->setGeometry(0, 0, left, height() - visiblePlayBar);
    parts.contentView->setGeometry(left, 0, width() - left, height());
    parts.navigationVC->setGeometry(left, 0, width() - left, LQNavigationVC::barHeight);
    parts.playerVC->setGeometry(0, height() - PlayBar::barHeight, width(), PlayBar::barHeight);
    if (!immersivePlayerVC)
        return;
    immersivePlayerVC->resize(size());
    if (slide.state() == QAbstractAnimation::Running)
        slide.setEndValue(QPoint(0, presented ? 0 : height()));
}

void LQMainContainerVC::showOrHiddenImmersivePlayerVC() {
    if (slide.state() == QAbstractAnimation::Running)
        return;
    if (!presented) {
        immersivePlayerVC = parts.makeImmersivePlayer();
        if (!immersivePlayerVC)
            return;
        immersivePlayerVC->setParent(this);
        immersivePlayerVC->setGeometry(0, height(), width(), height());
        immersivePlayerVC->show();
    }
    presented = !presented;
    parts.playerVC->raise();
    parts.playerVC->setBarAlpha(1);
    slide.setTargetObject(immersivePlayerVC);
    slide.setEndValue(QPoint(0, presented ? 0 : height()));
    slide.start();
}

void LQMainContainerVC::debounceShowOrHiddenPlayList() {
    if (playListWindow)
        return closePlayList();
    QWidget* const content = parts.makePlayList();
    if (!content)
        return;
    QWidget* const main = window();
    playListWindow = std::make_unique<LQWindow>();
    playListWindow->setShowsBlurBackground(false);
    playListWindow->setCornerRadius(0);
    playListWindow->setMovableByBackground(false);
    content->resize(playListWidth, main->height() - visiblePlayBar);
    playListWindow->setContentView(content);
    playListWindow->move(main->geometry().topRight() + QPoint(1 - playListWidth, 0));
    playListWindow->setParentWindow(main);
    playListWindow->setParentWindowDidBecomeKeyWindow([this] { showOrHiddenPlayList(); });
    playListWindow->setParentWindowDidResize([this] { closePlayList(); });
    playListWindow->show();
}

void LQMainContainerVC::closePlayList() {
    if (auto* const window = playListWindow.release()) {
        window->close();
        window->deleteLater(); // it may be the one that asked
    }
}
