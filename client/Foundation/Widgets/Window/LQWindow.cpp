#include "LQWindow.h"

#include "Widgets/Base/LQAnnouncement.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Style/LQAppearance.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QCloseEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <cmath>

namespace {

constexpr int shadowWidth = 24;
constexpr auto dismissal = std::chrono::milliseconds(300);
constexpr auto desktopMovesWindows = std::chrono::seconds(1);

// Where the keyboard goes after a dialog. The desktop takes a moment to bring it
// there; meanwhile the application has no active window.
QPointer<QWidget>& nextKeyWindow() {
    static QPointer<QWidget> window;
    return window;
}

void handKeyboardTo(QWidget* window) {
    [[maybe_unused]] static const auto arrival =
        QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp, [](const QWindow* now) {
            if (now)
                nextKeyWindow() = nullptr;
        });
    nextKeyWindow() = window;
    window->raise();
    window->activateWindow();
}

} // namespace

LQWindow::LQWindow(Kind k)
    : kind_(k), seeThrough_(platform::canSeeThroughWindows()), blurBackground_(k == Panel) {
    setWindowFlags((kind_ == Modal ? Qt::Dialog : Qt::Tool) | Qt::FramelessWindowHint);
    setAttribute(Qt::WA_TranslucentBackground, seeThrough_);
    setAttribute(Qt::WA_QuitOnClose, false); // only the main window's end may end the application
    setFocusPolicy(Qt::ClickFocus);
    if (kind_ == Modal) {
        setWindowModality(Qt::ApplicationModal);
        LQSetAccessibleRole(this, QAccessible::Dialog);
        afterChangeOfScreens(this, [this] {
            if (isVisible()) // and nothing else can be used
                centerOn(previousKeyWindow_);
        });
    }
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now && now->window() == this)
            platform::NotificationCenter::defaultCenter().post(LQWindowFirstResponderDidChangeNotification,
                                                               this);
    });
    // A tool window counts as active together with its parent, which therefore
    // hears nothing when the keyboard comes back to it.
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this](const QWindow* now) {
        if (now && parentOfChild_ && now == parentOfChild_->windowHandle() && parentBecameKey_)
            parentBecameKey_();
    });
}

LQWindow::~LQWindow() {
    if (modalLoop_)
        modalLoop_->quit();
}

QMargins LQWindow::frameMargins() const {
    // Panels are placed to the point by their owners: nothing may stand out there.
    if (kind_ == Panel)
        return {};
    const int width = seeThrough_ ? shadowWidth : 1;
    return {width, width, width, width};
}

void LQWindow::setContentView(QWidget* view) {
    delete std::exchange(content_, view);
    if (!view)
        return;
    const QSize size = view->testAttribute(Qt::WA_Resized) ? view->size() : view->sizeHint();
    view->setParent(this);
    setContentsMargins(frameMargins());
    setCornerRadius(radius_);
    resize(size.grownBy(frameMargins()));
    view->setGeometry(contentsRect());
    view->show();
    winId();
    LQAppearance::enterWindow(this);
}

void LQWindow::setCornerRadius(double points) {
    radius_ = points;
    if (auto* const view = qobject_cast<LQView*>(content_))
        view->setCornerRadius(points);
    updateBlur();
}

void LQWindow::setShowsBlurBackground(bool shows) {
    blurBackground_ = shows;
    updateBlur();
}

void LQWindow::updateBlur() {
    const bool blurs = blurBackground_ && isVisible();
    isBlurred_ = platform::blurBehind(this, blurs ? roundedRegion(contentsRect(), radius_) : QRegion());
    update();
}

void LQWindow::setControllerAnimator(Animator value) {
    animator_ = std::move(value);
    qApp->installEventFilter(this);
}

void LQWindow::setParentWindow(QWidget* parent) {
    if (parentOfChild_)
        parentOfChild_->removeEventFilter(this);
    parentOfChild_ = parent ? parent->window() : nullptr;
    winId();
    windowHandle()->setTransientParent(parentOfChild_ ? parentOfChild_->windowHandle() : nullptr);
    if (!parentOfChild_)
        return;
    parentPosition_ = parentOfChild_->pos();
    parentOfChild_->installEventFilter(this);
}

bool LQWindow::eventFilter(QObject* watched, QEvent* event) {
    // A window that takes its time to close would keep the application from ending.
    if (watched == qApp && event->type() == QEvent::Quit)
        dismissed_ = true;
    if (watched != parentOfChild_)
        return false;
    switch (event->type()) {
    case QEvent::Move:
        move(pos() + parentOfChild_->pos() - parentPosition_);
        parentPosition_ = parentOfChild_->pos();
        break;
    case QEvent::Resize:
        if (parentResized_)
            parentResized_();
        break;
    default:
        break;
    }
    return false;
}

QObject* LQWindow::ownerUntilTheEnd() {
    static QPointer<QObject> owner;
    if (!owner) {
        owner = new QObject;
        qAddPostRoutine([] { delete owner; });
    }
    return owner;
}

QWidget* LQWindow::keyWindow() {
    QWidget* active = QApplication::activeWindow();
    // Wayland gives the keyboard also to a message that declines it.
    if (const auto* const panel = qobject_cast<LQWindow*>(active);
        panel && panel->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus) && panel->parentWindow())
        active = panel->parentWindow();
    for (QWidget* const window : {active, nextKeyWindow().data()})
        if (window && window->isVisible())
            return window;
    return nullptr;
}

void LQWindow::centerOn(const QWidget* reference) {
    const QRect room = (reference ? reference->screen() : screen())->availableGeometry();
    QRect place = rect();
    // Wayland tells nobody where a window is, and counts from the one that another hangs off.
    place.moveCenter(reference ? reference->mapToGlobal(reference->rect().center()) : room.center());
    move(placeWithin(room, place));
}

QPoint LQWindow::placeWithin(const QRect& room, QRect window) {
    window.moveRight(std::min(window.right(), room.right()));
    window.moveBottom(std::min(window.bottom(), room.bottom()));
    return {std::max(window.left(), room.left()), std::max(window.top(), room.top())};
}

void LQWindow::afterChangeOfScreens(const QObject* owner, const std::function<void()>& call) {
    const auto changed = [=] { QTimer::singleShot(desktopMovesWindows, owner, call); };
    const auto follow = [=](const QScreen* screen) {
        connect(screen, &QScreen::geometryChanged, owner, changed);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    connect(qApp, &QGuiApplication::screenAdded, owner, follow);
    connect(qApp, &QGuiApplication::screenRemoved, owner, changed);
}

void LQWindow::show() {
    if (kind_ == Modal && !isVisible()) {
        runModal();
        return;
    }
    bringUp();
}

void LQWindow::bringUp() {
    dismissed_ = false;
    // Qt would give the keyboard to the first button, ring and all.
    if (!focusWidget())
        (content_ ? content_ : this)->setFocus();
    QWidget::show();
    raise();
    activateWindow();
    if (animator_.present && content_)
        animator_.present(content_);
}

void LQWindow::runModal() {
    previousKeyWindow_ = keyWindow();
    if (previousKeyWindow_) {
        winId();
        windowHandle()->setTransientParent(previousKeyWindow_->windowHandle());
    }
    centerOn(previousKeyWindow_);
    bringUp();

    // Each window waits for itself alone: a dialog opened from another one leaves that one waiting.
    QEventLoop loop;
    const QPointer<LQWindow> self(this);
    modalLoop_ = &loop;
    loop.exec(QEventLoop::DialogExec);
    if (self)
        modalLoop_ = nullptr;
}

void LQWindow::closeEvent(QCloseEvent* event) {
    if (dismissing_ || (!dismissed_ && shouldClose_ && !shouldClose_())) {
        event->ignore();
        return;
    }
    if (animator_.dismiss && content_ && !dismissed_) {
        event->ignore();
        dismissing_ = true;
        animator_.dismiss(content_);
        QTimer::singleShot(dismissal, this, [this] {
            dismissing_ = false;
            dismissed_ = true;
            close();
            dismissed_ = false;
            setParentWindow(nullptr);
        });
        return;
    }
    QWidget::closeEvent(event);
}

void LQWindow::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    updateBlur();
}

void LQWindow::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    updateBlur();
    if (event->spontaneous())
        return;
    if (modalLoop_)
        modalLoop_->quit();
    else if (kind_ == Modal) // the desktop brings it there by itself, or another application has it
        nextKeyWindow() = parentOfChild_;
    if (QWidget* const previous = std::exchange(previousKeyWindow_, nullptr))
        handKeyboardTo(previous);
}

void LQWindow::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Close) || (kind_ == Modal && event->matches(QKeySequence::Cancel)))
        close();
    else
        QWidget::keyPressEvent(event);
}

void LQWindow::mousePressEvent(QMouseEvent* event) {
    const QWidget* const hit = childAt(event->position().toPoint());
    const auto* const view = qobject_cast<const LQView*>(hit);
    if (movesByBackground_ && event->button() == Qt::LeftButton && (!view || view->mouseDownCanMoveWindow()))
        drag_.press(event);
}

void LQWindow::mouseMoveEvent(QMouseEvent* event) {
    drag_.move(this, event);
}

void LQWindow::mouseReleaseEvent(QMouseEvent*) {
    drag_.release();
}

void LQWindow::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    if (content_)
        content_->setGeometry(contentsRect());
    if (!seeThrough_)
        setMask(opaqueShape());
    if (isVisible())
        updateBlur();
}

QRegion LQWindow::roundedRegion(const QRect& rect, double radius) {
    // Pixels whose centre lies inside; a polygon's edge would take in more of them.
    QRegion region = rect.adjusted(0, int(radius), 0, -int(radius));
    for (int row = 0; row < int(radius); ++row) {
        const double up = radius - row - 0.5;
        const int cut = int(std::round(radius - std::sqrt(radius * radius - up * up)));
        const QRect line(rect.left() + cut, rect.top() + row, rect.width() - 2 * cut, 1);
        region += line;
        region += line.translated(0, rect.height() - 1 - 2 * row);
    }
    return region;
}

QRegion LQWindow::opaqueShape() const {
    return roundedRegion(rect(), radius_);
}

void LQWindow::viewDidChangeStyle() {
    update();
}

void LQWindow::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const auto style = LQStyle::currentStyle();
    const auto* const view = qobject_cast<const LQView*>(content_);
    if (kind_ == Modal && !seeThrough_) {
        painter.fillRect(rect(), style->CL3);
    } else if (!seeThrough_ && view) {
        // The shape cuts the corners pixel by pixel; what is left of them shows the content's colour.
        QColor ground = view->backgroundColor();
        ground.setAlpha(255);
        painter.fillRect(rect(), ground);
    } else if (kind_ == Modal) {
        // Many faint shapes, each a little larger and fainter, add up to a soft edge.
        for (int spread = 1; spread < shadowWidth; ++spread) {
            const int side = spread * 3 / 4;
            const double rest = 1 - double(spread) / shadowWidth;
            painter.setBrush(QColor::fromRgbF(0, 0, 0, float(0.022 * rest)));
            painter.drawRoundedRect(contentsRect().adjusted(-side, -side / 2, side, spread), radius_ + side,
                                    radius_ + side);
        }
    }
    if (kind_ == Modal && seeThrough_ && style->isNight) {
        // On dark grounds a shadow alone hardly parts the dialog from them.
        painter.setBrush(style->CL2);
        painter.drawRoundedRect(contentsRect().adjusted(-1, -1, 1, 1), radius_ + 1, radius_ + 1);
    }
    if (blurBackground_) {
        QColor color = style->CC1;
        if (seeThrough_)
            color.setAlphaF(isBlurred_ ? 0.7f : 0.9f);
        painter.setBrush(color);
        painter.drawRoundedRect(contentsRect(), radius_, radius_);
    }
}
