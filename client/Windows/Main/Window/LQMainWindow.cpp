#include "LQMainWindow.h"

#include "LQDragDropView.h"
#include "Main/NavigationBar/LQNavigationVC.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "Widgets/Window/WindowPlace.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QOpenGLContext>
#include <QOpenGLWidget>
#include <QPainter>
#include <QScreen>
#include <QWindow>

namespace {

constexpr QSize leastSize{944, 670};
constexpr QSize firstSize{1080, 740};
constexpr double grip = 5;        // how near the edge the pointer resizes
constexpr double cornerGrip = 12; // corners are hard to hit

} // namespace

// A line along the window's edge, over everything, that parts it from what lies behind.
class WindowEdge : public QWidget, public LQStyledView {
public:
    explicit WindowEdge(QWidget* window) : QWidget(window) { setAttribute(Qt::WA_TransparentForMouseEvents); }

    void setShape(QSize size, double cornerRadius) {
        resize(size);
        setMask(LQWindow::roundedRegion(rect(), cornerRadius) -
                LQWindow::roundedRegion(rect().adjusted(1, 1, -1, -1), cornerRadius - 1));
    }

    void viewDidChangeStyle() override { update(); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter(this).fillRect(rect(), LQStyle::currentStyle()->isNight ? QColor(255, 255, 255, 40)
                                                                         : QColor(0, 0, 0, 46));
    }
};

LQMainWindow::LQMainWindow() : dropView_(new LQDragDropView(this)), edge_(new WindowEdge(this)) {
    setWindowTitle(QGuiApplication::applicationDisplayName());
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint);
    setAcceptDrops(true);
    setMinimumSize(leastSize);
    new WindowPlace(this);
    resize(firstSize.boundedTo(screen()->availableSize()));
    // Where pages are drawn by OpenGL, a window that gets its first page later
    // would vanish for a moment: Qt then replaces it by one that they can be drawn
    // in. With this child it is one from the start.
    if (const auto* gl = QOpenGLContext::globalShareContext(); gl && gl->isValid())
        (new QOpenGLWidget(this))->hide();
    connect(dropView_, &LQDragDropView::fileDropped, this, &LQMainWindow::fileDropped);
}

void LQMainWindow::setContentView(QWidget* view) {
    if (content_ == view)
        return;
    const QPointer<QWidget> before = std::exchange(focusBefore_, focusWidget());
    if (content_)
        content_->hide();
    content_ = view;
    content_->setParent(this);
    content_->setGeometry(rect());
    content_->show();
    edge_->raise();
    if (before && content_->isAncestorOf(before))
        before->setFocus();
}

void LQMainWindow::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    // The edges are under the content: only the native window sees every move there.
    windowHandle()->installEventFilter(this);
}

void LQMainWindow::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    // Where nothing that is seen has it, Qt would give the keyboard to the first button, and
    // Space would press it.
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && content_ &&
        (!focusWidget() || !focusWidget()->isVisible()))
        content_->setFocus();
    if (event->type() != QEvent::WindowStateChange)
        return;
    const bool wasFullScreen =
        static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowFullScreen;
    if (wasFullScreen != isFullScreen())
        emit(this->*(wasFullScreen ? &LQMainWindow::willExitFullScreen
                                   : &LQMainWindow::willEnterFullScreen))();
    resizeEvent(nullptr);
}

void LQMainWindow::resizeEvent(QResizeEvent*) {
    if (content_)
        content_->setGeometry(rect());
    edge_->setVisible(!fillsScreen());
    edge_->setShape(size(), cornerRadius());
    // Not by transparency: pages are drawn into the corners as well, and a
    // window without any is cheaper to show.
    setMask(LQWindow::roundedRegion(rect(), cornerRadius()));
}

void LQMainWindow::closeEvent(QCloseEvent* event) {
    QWidget::closeEvent(event);
    emit closed();
}

void LQMainWindow::paintEvent(QPaintEvent*) {
    if (!std::exchange(painted_, true)) // the children still have to, before it all goes to the screen
        QMetaObject::invokeMethod(this, &LQMainWindow::firstPainted, Qt::QueuedConnection);
    QPainter(this).fillRect(rect(), LQStyle::currentStyle()->CC1);
}

bool LQMainWindow::isHandle(const QMouseEvent* event) const {
    const auto* const view = qobject_cast<const LQView*>(childAt(event->position().toPoint()));
    return event->button() == Qt::LeftButton && (!view || view->mouseDownCanMoveWindow());
}

void LQMainWindow::mousePressEvent(QMouseEvent* event) {
    if (isHandle(event))
        drag_.press(event);
}

void LQMainWindow::mouseMoveEvent(QMouseEvent* event) {
    drag_.move(this, event);
}

void LQMainWindow::mouseReleaseEvent(QMouseEvent*) {
    drag_.release();
}

void LQMainWindow::mouseDoubleClickEvent(QMouseEvent* event) {
    const bool onTitle = event->position().y() < LQNavigationVC::barHeight;
    if (onTitle && isHandle(event) && !isFullScreen())
        platform::changeState(this, Qt::WindowMaximized, !isMaximized());
}

Qt::Edges LQMainWindow::edgesAt(const QPointF& at) const {
    if (fillsScreen())
        return {};
    const auto near = [&](double reach) {
        Qt::Edges edges;
        edges.setFlag(Qt::LeftEdge, at.x() < reach);
        edges.setFlag(Qt::RightEdge, at.x() >= width() - reach);
        edges.setFlag(Qt::TopEdge, at.y() < reach);
        edges.setFlag(Qt::BottomEdge, at.y() >= height() - reach);
        return edges;
    };
    return near(grip) ? near(cornerGrip) : Qt::Edges();
}

bool LQMainWindow::eventFilter(QObject* watched, QEvent* event) {
    if (watched != windowHandle())
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
        if (!static_cast<QMouseEvent*>(event)->buttons())
            showResizeCursor(edgesAt(static_cast<QMouseEvent*>(event)->position()));
        break;
    case QEvent::Leave:
        showResizeCursor({});
        break;
    case QEvent::MouseButtonPress: {
        const auto* const press = static_cast<QMouseEvent*>(event);
        const Qt::Edges edges = edgesAt(press->position());
        return press->button() == Qt::LeftButton && edges && windowHandle()->startSystemResize(edges);
    }
    default:
        break;
    }
    return false;
}

void LQMainWindow::showResizeCursor(Qt::Edges edges) {
    const Qt::Edges before = std::exchange(cursorEdges_, edges);
    if (before == edges)
        return;
    if (before)
        QGuiApplication::restoreOverrideCursor();
    if (!edges)
        return;
    const bool sideways = edges & (Qt::LeftEdge | Qt::RightEdge),
               upright = edges & (Qt::TopEdge | Qt::BottomEdge);
    const bool falling = edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge);
    QGuiApplication::setOverrideCursor(!upright    ? Qt::SizeHorCursor
                                       : !sideways ? Qt::SizeVerCursor
                                       : falling   ? Qt::SizeFDiagCursor
                                                   : Qt::SizeBDiagCursor);
}

void LQMainWindow::dragEnterEvent(QDragEnterEvent* event) {
    // The client's own drags are no files of the listener's: a picture from a page comes as one, too.
    if (event->source() || LQDragDropView::draggedFile(event->mimeData()).isNull())
        return;
    event->acceptProposedAction();
    dropView_->setGeometry(rect());
    dropView_->raise();
    dropView_->show();
}
