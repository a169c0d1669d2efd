#include "LQMainContainerVC.h"

#include "Main/NavigationBar/LQNavigationVC.h"
#include "Main/Sidebar/LQMenuVC.h"
#include "PlayerViews/PlayBar/LQPlayerView.h"
#include "PlayerViews/Queue/LQPlayListVC.h"
#include "PlayerViews/Queue/PlayListFoot.h"
#include "Widgets/Base/LQFocusOrder.h"
#include "Widgets/Href/LQCommon.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/NotificationCenter.h"

#include <QShortcut>

using namespace std::chrono_literals;

namespace {

constexpr auto slideTime = 250ms;
constexpr auto toggleBurst = 100ms;
constexpr int playListWidth = 316;
constexpr int leastPageWidth = 320; // beside the whole sidebar
constexpr int visiblePlayBar = LQPlayerView::barHeight - LQPlayerView::overlap;

} // namespace

LQMainContainerVC::LQMainContainerVC(const Parts& p, QWidget* parent)
    : LQPrimaryBackgroundView(parent), parts_(p) {
    // In this order they lie over each other.
    for (QWidget* const view : std::initializer_list<QWidget*>{parts_.menuVC, parts_.contentView,
                                                               parts_.navigationVC, parts_.playerVC})
        view->setParent(this);

    slide_.setPropertyName("pos");
    slide_.setDuration(int(slideTime.count()));
    slide_.setEasingCurve(QEasingCurve::OutCubic);
    connect(&slide_, &QAbstractAnimation::finished, this, [this] {
        if (presented_)
            return parts_.playerVC->setBarAlpha(0);
        immersivePlayerVC_->hide(); // its end would not count as leaving it
        delete std::exchange(immersivePlayerVC_, nullptr);
    });
    playListToggle_.setSingleShot(true);
    playListToggle_.setInterval(toggleBurst);
    connect(&playListToggle_, &QTimer::timeout, this, &LQMainContainerVC::debounceShowOrHiddenPlayList);
    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQHrefDidClickNotification, [this](const auto&) { hideImmersivePlayerVC(); });
}

LQMainContainerVC::~LQMainContainerVC() = default;

void LQMainContainerVC::resizeEvent(QResizeEvent*) {
    const bool isNarrow = width() < LQMenuVC::sidebarWidth + leastPageWidth;
    const int left = isNarrow ? LQMenuVC::iconsWidth : LQMenuVC::sidebarWidth;
    parts_.menuVC->setGeometry(0, 0, left, height() - visiblePlayBar);
    parts_.contentView->setGeometry(left, 0, width() - left, height());
    parts_.navigationVC->setGeometry(left, 0, width() - left, LQNavigationVC::barHeight);
    parts_.playerVC->setGeometry(0, height() - LQPlayerView::barHeight, width(), LQPlayerView::barHeight);
    if (!immersivePlayerVC_)
        return;
    immersivePlayerVC_->resize(size());
    if (slide_.state() == QAbstractAnimation::Running)
        slide_.setEndValue(QPoint(0, presented_ ? 0 : height()));
}

void LQMainContainerVC::hideEvent(QHideEvent*) {
    closePanels(); // they are windows of their own
}

// What lies under the immersive player is out of the keyboard's reach as well.
bool LQMainContainerVC::focusNextPrevChild(bool next) {
    if (!presented_)
        return LQPrimaryBackgroundView::focusNextPrevChild(next);
    QWidget* const from = window()->focusWidget();
    LQMoveFocus(from ? from : immersivePlayerVC_, next, [this](const QWidget* view) {
        return immersivePlayerVC_->isAncestorOf(view) || parts_.playerVC->isAncestorOf(view);
    });
    return true;
}

void LQMainContainerVC::showOrHiddenImmersivePlayerVC() {
    if (slide_.state() == QAbstractAnimation::Running)
        return;
    if (!presented_) {
        immersivePlayerVC_ = parts_.makeImmersivePlayer();
        if (!immersivePlayerVC_)
            return;
        focusBefore_ = window()->focusWidget();
        immersivePlayerVC_->setParent(this);
        immersivePlayerVC_->setGeometry(0, height(), width(), height());
        immersivePlayerVC_->show();
    }
    presented_ = !presented_;
    // Without one, the window would give the keyboard to its first button next time.
    if (!presented_ &&
        (!window()->focusWidget() || immersivePlayerVC_->isAncestorOf(window()->focusWidget())))
        (focusBefore_ && focusBefore_->isVisible() ? focusBefore_.data() : parts_.contentView)->setFocus();
    parts_.playerVC->raise();
    parts_.playerVC->setBarAlpha(1);
    parts_.playerVC->setPresented(presented_);
    slide_.setTargetObject(immersivePlayerVC_);
    slide_.setEndValue(QPoint(0, presented_ ? 0 : height()));
    slide_.start();
}

void LQMainContainerVC::hideImmersivePlayerVC() {
    if (!presented_)
        return;
    if (slide_.state() == QAbstractAnimation::Running)
        slide_.setCurrentTime(slide_.duration());
    showOrHiddenImmersivePlayerVC();
}

void LQMainContainerVC::debounceShowOrHiddenPlayList() {
    if (playListWindow_)
        return closePlayList();
    QWidget* const content = parts_.makePlayList();
    if (!content)
        return;
    QWidget* const main = window();
    playListWindow_ = std::make_unique<LQWindow>();
    playListWindow_->setShowsBlurBackground(false);
    playListWindow_->setCornerRadius(0);
    playListWindow_->setMovableByBackground(false);
    // Over the whole bar: the time on its slider reaches above the rest, and this is a window of its own.
    const int wide = std::min(playListWidth, width());
    content->resize(wide, main->height() - LQPlayerView::barHeight);
    playListWindow_->setContentView(content);
    auto* const foot =
        new PlayListFoot(content, {width() - wide, parts_.playerVC->y(), wide, LQPlayerView::overlap}, this);
    foot->stackUnder(parts_.playerVC);
    foot->show();
    playListWindow_->move(main->geometry().topRight() + QPoint(1 - wide, 0));
    playListWindow_->setControllerAnimator(LQPlayListVC::animator());
    playListWindow_->setParentWindow(main);
    playListWindow_->setParentWindowDidBecomeKeyWindow([this] { showOrHiddenPlayList(); });
    playListWindow_->setParentWindowDidResize([this] { closePlayList(); });
    connect(new QShortcut(Qt::Key_Escape, playListWindow_.get()), &QShortcut::activated, this,
            &LQMainContainerVC::closePlayList);
    playListWindow_->show();
}

void LQMainContainerVC::closePanels() {
    playListToggle_.stop();
    playListWindow_.reset();
}

void LQMainContainerVC::closePlayList() {
    if (auto* const window = playListWindow_.release()) {
        window->setParentWindowDidBecomeKeyWindow({});
        window->setAttribute(Qt::WA_DeleteOnClose); // when it has slid out
        window->close();
    }
}
