/*
 * Shows a line of lyrics in a small window that stays on top and that the user can drag, resize
 * and close. Font and window size follow each other: a new window size sets and stores the font
 * size, and a changed lyric style resizes the window. appear() finds a place before it shows the
 * window; closing it, or the application's end, stores where it stood. Settings hold frames from
 * the lower left, so they pass flipped() between there and the widget. Notifications tell others
 * when it shows or hides.
 */
#include "DesktopLyricWindow.h"

#include "DesktopLyricGeometry.h"
#include "LQLyric.h"
#include "Settings/LQGlobalConfiguration.h"
#include "View/LQSingleLineLyricVC.h"
#include "View/LyricFont.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/NotificationCenter.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QWindow>

using namespace Qt::StringLiterals;
using platform::NotificationCenter;

namespace {

constexpr int sideMargin = 60; // the close button's room
constexpr int gripWidth = 8;   // of the edges that resize

// See DesktopLyricGeometry::flipped().
QRectF flipped(const QRectF& frame) {
    // The first screen's height serves for all screens, so a frame on another one may have a
    // negative y and still comes back to its place.
    return DesktopLyricGeometry::flipped(frame, QGuiApplication::primaryScreen()->geometry().height());
}

void postHidden(bool hidden) {
    NotificationCenter::defaultCenter().post(kLQLyricToggleNotification, nullptr, {{u"hidden"_s, hidden}});
}

} // namespace

DesktopLyricWindow::DesktopLyricWindow()
    : seeThrough_(platform::canSeeThroughWindows()), lyric_(new LQSingleLineLyricVC(this)),
      closeButton_(new LQToolbarButton(u"common-close-dark"_s, this)) {
    // Whoever types or plays with the keys goes on in the window where they were.
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    platform::stayOnTop(this);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_TranslucentBackground, seeThrough_);
    setWindowTitle(u"桌面歌词"_s);
    setMinimumSize(DesktopLyricGeometry::minSize);
    setMaximumSize(DesktopLyricGeometry::maxSize);
    setCornerRadius(4);
    // The cursor over the edges must change without a pressed button too.
    setMouseTracking(true);
    // Else the lyric, which covers the middle, would take the presses that drag the window.
    lyric_->setAttribute(Qt::WA_TransparentForMouseEvents);
    closeButton_->setGeometry(10, 10, 32, 32);
    closeButton_->setAccessibleName(u"关闭桌面歌词"_s);
    connect(closeButton_, &LQToolbarButton::clicked, this, &QWidget::close);

    // The session's end closes no window.
    using platform::ApplicationLifecycle;
    connect(&ApplicationLifecycle::instance(), &ApplicationLifecycle::willTerminate, this, [this] {
        if (isVisible())
            storeFrame();
    });
    LQWindow::afterChangeOfScreens(this, [this] {
        // A hidden window can wait, as appear() looks at the screens again.
        if (isVisible())
            placeWithinReach(flipped(geometry()));
    });
    applySettings();
    NotificationCenter::defaultCenter().addObserver(
        this, LQLyricStyleDidChangeNotification, [this](const auto&) {
            applySettings();
            // Its lower left corner stays.
            const int fontSize = int(LQGlobalConfiguration::desktopLyricFontSize());
            // The smallest font gives a height of 62, which is below the minimum of 72, so the
            // limits have to be applied here.
            const QSize size = DesktopLyricGeometry::windowSizeForFontSize(fontSize)
                                   .expandedTo(minimumSize())
                                   .boundedTo(maximumSize());
            // bottomLeft() is the last row inside, hence the 1: with top 100 and height 72 it is
            // 171, and a height of 90 then gives top 82, so that both end at 172.
            setGeometry({geometry().bottomLeft() - QPoint(0, size.height() - 1), size});
        });
}

QRectF DesktopLyricWindow::frameToAppearIn(const QWidget* mainWindow) const {
    // A window on the screen stays where it is, though settings may hold an older frame.
    if (isVisible())
        return flipped(geometry());
    QRectF frame = LQGlobalConfiguration::desktopLyricFrame();
    const int fontSize = int(LQGlobalConfiguration::desktopLyricFontSize());
    if (frame.isEmpty())
        return DesktopLyricGeometry::firstDesktopWindowFrame(
            mainWindow ? flipped(mainWindow->geometry()) : QRectF(),
            flipped(QGuiApplication::primaryScreen()->availableGeometry()), fontSize);
    // Another size of the text may have been chosen since.
    if (DesktopLyricGeometry::fontSizeForWindowSize(frame.size().toSize()) != fontSize)
        frame.setSize(DesktopLyricGeometry::windowSizeForFontSize(fontSize).expandedTo(minimumSize()));
    // setSize() leaves x and y alone, so the lower left corner is still the stored one.
    return frame;
}

void DesktopLyricWindow::placeWithinReach(const QRectF& frame) {
    QList<QRectF> screens;
    for (const QScreen* const screen : QGuiApplication::screens())
        screens << flipped(screen->geometry());
    setGeometry(flipped(DesktopLyricGeometry::visibleDesktopWindowFrame(frame, screens)).toRect());
}

void DesktopLyricWindow::appear(const QWidget* mainWindow) {
    placeWithinReach(frameToAppearIn(mainWindow));
    if (!isVisible()) {
        // Stored now because storeFrame() skips a place that hasn't changed since the desktop gave
        // it; settings would otherwise keep an empty frame, or one out of reach.
        LQGlobalConfiguration::setDesktopLyricFrame(flipped(geometry()));
        // Makes the native window, without which windowHandle() would be null in showLimits().
        winId();
        showLimits(size(), size()); // else a tiling window manager would give it half of the screen
    }
    show();
    platform::detachFromApplication(windowHandle());
    raise();
    postHidden(false); // to those who ask whether it is
}

// Changes the native window alone. The widget keeps its own limits, from which paintEvent()
// restores these.
void DesktopLyricWindow::showLimits(const QSize& least, const QSize& most) {
    windowHandle()->setMinimumSize(least);
    windowHandle()->setMaximumSize(most);
}

void DesktopLyricWindow::paintEvent(QPaintEvent* event) {
    LQView::paintEvent(event);
    const QWindow& shown = *windowHandle();
    // Equal limits are the sign that appear() has fixed the size. Once they are lifted they
    // differ, so later paints skip this.
    if (shown.minimumSize() == shown.maximumSize()) // it has its place once this is on the screen
        QTimer::singleShot(0, this, [this] {
            showLimits(minimumSize(), maximumSize());
            given_ = geometry();
        });
}

void DesktopLyricWindow::applySettings() {
    LQLyricItemView* const item = lyric_->lyricItemView();
    item->setHighlightColor(LQGlobalConfiguration::desktopLyricFontColor());
    item->setTextAlignment(LQGlobalConfiguration::desktopLyricAlignment());
    setFontSize(int(LQGlobalConfiguration::desktopLyricFontSize()));
}

void DesktopLyricWindow::setFontSize(int fontSize) {
    // The size comes from the caller, not from settings, since resizeEvent() stores the new one
    // only afterwards.
    lyric_->lyricItemView()->setTextFont(
        LyricFont::named(LQGlobalConfiguration::desktopLyricFontName(), fontSize));
}

void DesktopLyricWindow::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    lyric_->setGeometry(rect().adjusted(sideMargin, 0, -sideMargin, 0));
    if (!event->oldSize().isValid())
        return; // its first size, which goes with any font
    const int fontSize = DesktopLyricGeometry::fontSizeForWindowSize(size());
    // A resize for a chosen font comes through here as well: 20 makes the window 532 wide, which
    // gives 20 again, so the setting stands.
    setFontSize(fontSize);
    LQGlobalConfiguration::setDesktopLyricFontSize(uint(fontSize));
    NotificationCenter::defaultCenter().post(LQLyricDesktopWindowDidResizeNotification, this,
                                             {{u"fontSize"_s, fontSize}});
}

void DesktopLyricWindow::storeFrame() const {
    if (geometry() != given_) // else some desktops move it on by their frame as it comes and goes
        LQGlobalConfiguration::setDesktopLyricFrame(flipped(QRect(pos(), size())));
}

void DesktopLyricWindow::closeEvent(QCloseEvent* event) {
    LQView::closeEvent(event);
    storeFrame();
    hide(); // before anybody asks whether it is
    postHidden(true);
}

void DesktopLyricWindow::viewDidChangeStyle() {
    // The pointer may rest on the window while the style changes, and then the frame has to stay.
    showFrame(underMouse());
}

void DesktopLyricWindow::showFrame(bool shows) {
    const auto style = LQStyle::currentStyle();
    // Where windows can't be seen through, the background stays and only the close button comes
    // and goes. The letters have an outline just when there is no background.
    const bool hasBackground = shows || !seeThrough_;
    setBackgroundColor(hasBackground ? style->CC1 : QColor());
    setBorder(hasBackground ? 0.5 : 0, style->CL2);
    closeButton_->setVisible(shows);
    lyric_->lyricItemView()->setOutlineColor(hasBackground ? QColor() : QColor(0, 0, 0, 80));
}

void DesktopLyricWindow::enterEvent(QEnterEvent* event) {
    LQView::enterEvent(event);
    showFrame(true);
}

void DesktopLyricWindow::leaveEvent(QEvent* event) {
    LQView::leaveEvent(event);
    showFrame(false);
}

// A corner gives two edges. At a width of 496 the right edge begins at x = 488.
Qt::Edges DesktopLyricWindow::edgesAt(const QPoint& point) const {
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, point.x() < gripWidth);
    edges.setFlag(Qt::RightEdge, point.x() >= width() - gripWidth);
    edges.setFlag(Qt::TopEdge, point.y() < gripWidth);
    edges.setFlag(Qt::BottomEdge, point.y() >= height() - gripWidth);
    return edges;
}

void DesktopLyricWindow::mouseMoveEvent(QMouseEvent* event) {
    drag_.move(this, event);
    const Qt::Edges edges = edgesAt(event->position().toPoint());
    const bool isHorizontal = edges & (Qt::LeftEdge | Qt::RightEdge);
    const bool isVertical = edges & (Qt::TopEdge | Qt::BottomEdge);
    // Matters only at corners: the upper left has both edges, the lower right neither, and the
    // other two have one of them.
    const bool isFalling = edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge); // like a backslash
    setCursor(isHorizontal && isVertical ? (isFalling ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor)
              : isHorizontal             ? Qt::SizeHorCursor
              : isVertical               ? Qt::SizeVerCursor
                                         : Qt::ArrowCursor);
}

void DesktopLyricWindow::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    // The window system does the resizing, and the new sizes arrive in resizeEvent(). Only presses
    // away from the edges go to `drag_`.
    if (const Qt::Edges edges = edgesAt(event->position().toPoint()))
        windowHandle()->startSystemResize(edges);
    else
        drag_.press(event);
}

void DesktopLyricWindow::mouseReleaseEvent(QMouseEvent*) {
    drag_.release();
}
