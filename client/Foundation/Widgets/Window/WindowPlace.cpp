#include "WindowPlace.h"

#include "LQWindow.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWindow>
#include <QWindowStateChangeEvent>

using namespace std::chrono_literals;

namespace {

// Some desktops take what is as large as the screen for full screen, and maximise only what could be
// smaller. There may also be half a point less than it says.
QRect roomOn(const QScreen& screen) {
    return screen.availableGeometry().adjusted(0, 0, -1, -1);
}

bool fills(Qt::WindowStates states) {
    return states & (Qt::WindowMaximized | Qt::WindowFullScreen);
}

bool isSame(const QRect& a, const QRect& b) { // but for what an enlarged screen rounds
    return a.adjusted(-2, -2, 2, 2).contains(b) && b.adjusted(-2, -2, 2, 2).contains(a);
}

} // namespace

WindowPlace::WindowPlace(QWidget* window)
    : QObject(window), window_(window), leastSize_(window->minimumSize()) {
    window->installEventFilter(this);
    stillness_.setSingleShot(true);
    connect(&stillness_, &QTimer::timeout, this, &WindowPlace::standsStill);
    const auto changed = [this] {
        mover_ = chosen_.isNull() ? Listener : Desktop;
        awaitStillness();
    };
    const auto follow = [=, this](const QScreen* screen) {
        connect(screen, &QScreen::geometryChanged, this, changed);
        connect(screen, &QScreen::availableGeometryChanged, this, changed);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    connect(qApp, &QGuiApplication::screenAdded, this, follow);
    connect(qApp, &QGuiApplication::screenAdded, this, changed);
    connect(qApp, &QGuiApplication::screenRemoved, this, changed);
    chooseLeastSize();
    if (window->testAttribute(Qt::WA_Moved))
        remember();
}

bool WindowPlace::eventFilter(QObject* watched, QEvent* event) {
    if (watched != window_ && event->type() != QEvent::Expose)
        return false;
    switch (event->type()) {
    case QEvent::WindowStateChange:
        changedState(event->spontaneous(), static_cast<QWindowStateChangeEvent*>(event)->oldState());
        [[fallthrough]];
    case QEvent::Move:
    case QEvent::Resize:
        awaitStillness();
        break;
    case QEvent::Show:
        if (event->spontaneous())
            break;
        comesUp_ = !chosen_.isNull();
        window_->windowHandle()->installEventFilter(this);
        break;
    case QEvent::Expose:
        // Some desktops move it on each time. A crowded display may tell of that late; no listener is so
        // quick.
        if (comesUp_ && static_cast<QWindow*>(watched)->isExposed())
            QTimer::singleShot(200ms, this, [this] {
                if (std::exchange(comesUp_, false) && !fillsScreen())
                    given_ = window_->geometry();
            });
        break;
    case QEvent::Hide:
        if (event->spontaneous())
            break;
        if (!fillsScreen())
            remember();
        comeBack();
        break;
    default:
        break;
    }
    return false;
}

void WindowPlace::changedState(bool byDesktop, Qt::WindowStates before) {
    if (!byDesktop && !fills(before)) // the client has asked for it, and the desktop is yet to follow
        remember();
    if (!window_->isVisible())
        return;
    // Closed while it fills the screen, it is no longer maximised for Xfce and LXQt.
    if (!(before & Qt::WindowFullScreen))
        wasMaximized_ = before & Qt::WindowMaximized;
    else if (wasMaximized_ && window_->windowState() == Qt::WindowNoState)
        platform::changeState(window_, Qt::WindowMaximized, true);
}

void WindowPlace::awaitStillness() {
    // Xfce enlarges a window and only then says why. After a change of screens panels come back one by one.
    stillness_.start(mover_ == Ourselves ? 2s : 500ms);
}

void WindowPlace::standsStill() {
    if (window_->isHidden()) // not before: amid a change of screens the page engine doesn't survive it
        return comeBack();
    chooseLeastSize();
    const QSize filled = std::exchange(filled_, fillsScreen() ? window_->size() : QSize());
    // Qt would bring up a minimised window to place it.
    if (fillsScreen() || window_->isMinimized() || platform::tilesWindows())
        return;
    // IceWM leaves it as large as the screen when it came up like that, or its least size has changed since.
    if (window_->size() == filled && !chosen_.isNull())
        mover_ = Desktop;
    switch (mover_) {
    case Listener:
        remember();
        break;
    case Desktop:
        given_ = nearest();
        mover_ = isSame(window_->geometry(), given_) ? Listener : Ourselves;
        if (mover_ == Ourselves)
            window_->setGeometry(given_);
        break;
    case Ourselves:
        given_ = window_->geometry(); // as far as the desktop lets it
        mover_ = Listener;
        break;
    }
}

void WindowPlace::remember() {
    const QRect now = window_->geometry();
    if (comesUp_ || mover_ != Listener || isSame(now, given_))
        return;
    chosen_ = given_ = now;
    chosenScreen_ = window_->screen()->geometry();
}

void WindowPlace::comeBack() {
    chooseLeastSize();
    mover_ = Listener;
    if (chosen_.isNull())
        return;
    given_ = nearest();
    // The desktop takes this for the place to go back to from full screen.
    const QSignalBlocker staysInFullScreen(window_);
    const Qt::WindowStates states = window_->windowState();
    window_->setGeometry(given_); // ends these states for Qt
    window_->setWindowState(states);
    if (!fills(states))
        window_->windowHandle()->setPosition(given_.topLeft()); // else the desktop might choose another
}

void WindowPlace::chooseLeastSize() {
    if (leastSize_ == window_->maximumSize())
        return;
    // On a small or much enlarged screen the play bar has to stay within reach. Xfce doesn't restore a
    // window whose least size has outgrown the one that it had.
    const bool isFree = !fillsScreen() && !platform::tilesWindows();
    // GNOME rounds it up, by less than a point, and maximises only what could still be smaller than the room.
    const QSize room = roomOn(*window_->screen()).size() - QSize(1, 1);
    window_->setMinimumSize(isFree ? leastSize_.boundedTo(room) : QSize(1, 1));
}

bool WindowPlace::fillsScreen() const {
    // Not the widget's, which are those that it wants: the desktop may take its time.
    const QWindow* const window = window_->windowHandle();
    return window && fills(window->windowStates());
}

QRect WindowPlace::nearest() const {
    const QScreen* screen = QGuiApplication::screenAt(chosen_.center());
    if (screen && screen->geometry() == chosenScreen_ &&
        chosen_.size().boundedTo(screen->availableSize()) == chosen_.size())
        return chosen_; // also partly outside, where the listener has put it
    const QRect room = roomOn(screen ? *screen : *window_->screen());
    const QSize size = chosen_.size().boundedTo(room.size());
    return {LQWindow::placeWithin(room, {chosen_.topLeft(), size}), size};
}
