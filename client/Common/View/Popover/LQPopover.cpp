/*
 * Shows a content view in a frameless window with an arrow that points at a rectangle in another
 * widget. Everything about the position is worked out in place(), which picks the side, keeps the
 * panel on the screen, and sets the arrow and the content's geometry. It runs again when the
 * content, its size or the anchor's window changes. The outline built from these results serves
 * both painting and the window mask. An event filter on the anchor's window makes the popover
 * follow it and close with it.
 */
#include "LQPopover.h"

#include "Style/LQStyle.h"
#include "WindowEffects.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QWindow>

namespace {

constexpr int arrowLength = 8;
constexpr int arrowHalfWidth = 9;
constexpr int cornerRadius = 6;
constexpr int screenMargin = 8;

Qt::Edge opposite(Qt::Edge edge) {
    switch (edge) {
    case Qt::TopEdge:
        return Qt::BottomEdge;
    case Qt::BottomEdge:
        return Qt::TopEdge;
    case Qt::LeftEdge:
        return Qt::RightEdge;
    default:
        return Qt::LeftEdge;
    }
}

bool isVertical(Qt::Edge edge) {
    return edge == Qt::TopEdge || edge == Qt::BottomEdge;
}

// The panel's place when it lies on that side of the anchor, centred on it.
QRect beside(const QRect& anchor, const QSize& size, Qt::Edge edge) {
    // QRect's bottom and right are the last pixels inside. An anchor with top 100 and height 20
    // has its bottom at 119, so a panel below it starts at 120 and touches it without overlap.
    QRect place({}, size);
    place.moveCenter(anchor.center());
    if (edge == Qt::BottomEdge)
        place.moveTop(anchor.bottom() + 1);
    else if (edge == Qt::TopEdge)
        place.moveBottom(anchor.top() - 1);
    else if (edge == Qt::RightEdge)
        place.moveLeft(anchor.right() + 1);
    else
        place.moveRight(anchor.left() - 1);
    return place;
}

} // namespace

LQPopover::LQPopover(Behavior behavior) {
    if (behavior == Transient) {
        setWindowFlags(Qt::Popup | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint);
    } else {
        // Unlike a popup, this kind neither grabs the input nor takes the focus, so the user can
        // go on working in the window beneath.
        setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint |
                       Qt::WindowDoesNotAcceptFocus);
        setAttribute(Qt::WA_ShowWithoutActivating);
    }
    setAttribute(Qt::WA_TranslucentBackground);
}

void LQPopover::setContentView(QWidget* view) {
    if (view == content)
        return;
    // The popover owns its content, so the old view is deleted here. The check above keeps the
    // same view from being deleted and then used.
    delete std::exchange(content, view);
    if (!view)
        return;
    view->setParent(this);
    view->show();
    place();
}

void LQPopover::setContentSize(const QSize& size) {
    ownContentSize = size;
    place();
}

void LQPopover::setOverlayColor(const QColor& color) {
    overlay = color;
    update();
}

LQPopover* LQPopover::of(const QWidget* view) {
    return view ? qobject_cast<LQPopover*>(view->window()) : nullptr;
}

void LQPopover::showRelativeToRect(const QRect& rect, QWidget* view, Qt::Edge side) {
    // The popover may move from one window to another while open; the filter must not stay behind
    // on the old one.
    if (anchor)
        anchor->window()->removeEventFilter(this);
    anchor = view;
    anchorRect = rect;
    preferredEdge = side;
    anchor->window()->installEventFilter(this);
    // Placed before it shows, so that it does not appear elsewhere first and then jump.
    place();
    winId(); // makes the window, which has to know whose it is before it shows
    windowHandle()->setTransientParent(anchor->window()->windowHandle());
    show();
    raise();
}

void LQPopover::place() {
    // Content and anchor may come in either order; nothing is placed until both are there.
    if (!anchor || !content)
        return;
    // A size with a width or height of 0 or less counts as not set, and the content's own hint is
    // used.
    const QSize wanted =
        ownContentSize.isEmpty() ? content->sizeHint().expandedTo(content->minimumSize()) : ownContentSize;
    const QRect target(anchor->mapToGlobal(anchorRect.topLeft()), anchorRect.size());
    const QScreen* const screen = anchor->screen();
    const QRect room =
        screen->availableGeometry().adjusted(screenMargin, screenMargin, -screenMargin, -screenMargin);
    const auto placeOn = [&](Qt::Edge side) {
        // The arrow's length is added on the axis it points along: content of 200 by 100 makes a
        // panel of 200 by 108 above or below, and of 208 by 100 at a side.
        return beside(target, wanted + (isVertical(side) ? QSize(0, arrowLength) : QSize(arrowLength, 0)),
                      side);
    };
    // Looks only along the arrow's axis, as the other one is put right by shifting the panel.
    const auto fits = [&](const QRect& place, Qt::Edge side) {
        return isVertical(side) ? place.top() >= room.top() && place.bottom() <= room.bottom()
                                : place.left() >= room.left() && place.right() <= room.right();
    };
    edge = preferredEdge;
    QRect place = placeOn(edge);
    // Changes sides only if the opposite one has the room. If neither has, the preferred side
    // stays and the panel is pushed into the screen, where it may cover the anchor.
    if (const QRect other = placeOn(opposite(edge)); !fits(place, edge) && fits(other, opposite(edge))) {
        edge = opposite(edge);
        place = other;
    }
    // With the left edge of the room at 8, its right at 1911 and a width of 200, the panel's left
    // lies between 8 and 1712. A panel larger than the room keeps its left and top edges visible.
    place.moveLeft(std::max(room.left(), std::min(place.left(), room.right() + 1 - place.width())));
    place.moveTop(std::max(room.top(), std::min(place.top(), room.bottom() + 1 - place.height())));

    const int along =
        isVertical(edge) ? target.center().x() - place.left() : target.center().y() - place.top();
    const int length = isVertical(edge) ? place.width() : place.height();
    const int nearest = cornerRadius + arrowHalfWidth;
    // The arrow follows the anchor's centre but stays clear of the rounded corners. With a nearest
    // distance of 15, a side of 200 allows 15 to 185. On a side of 20 both limits become 10, the
    // middle, so the lower limit cannot exceed the upper one, which std::clamp requires.
    arrowAt = std::clamp(along, std::min(nearest, length / 2), std::max(length - nearest, length / 2));
    setGeometry(place);
    content->setGeometry(contentRect());
    update();
}

QRect LQPopover::contentRect() const {
    // The arrow lies on the side towards the anchor.
    return rect().adjusted(edge == Qt::RightEdge ? arrowLength : 0, edge == Qt::BottomEdge ? arrowLength : 0,
                           edge == Qt::LeftEdge ? -arrowLength : 0, edge == Qt::TopEdge ? -arrowLength : 0);
}

// Joins the box and the arrow into one path, so that the border runs around both without a line
// between them.
QPainterPath LQPopover::outline() const {
    const QRectF box = QRectF(contentRect()).adjusted(0.5, 0.5, -0.5, -0.5);
    QPainterPath path;
    path.addRoundedRect(box, cornerRadius, cornerRadius);
    const bool atStart = edge == Qt::BottomEdge || edge == Qt::RightEdge;
    // The arrow's base lies 1 inside the box, because shapes that merely touch might not merge.
    // For a panel below its anchor the box starts at 8.5, the base is at 9.5 and the tip at 1.
    const double base = isVertical(edge) ? (atStart ? box.top() + 1 : box.bottom() - 1)
                                         : (atStart ? box.left() + 1 : box.right() - 1);
    const double tip = atStart ? 1 : (isVertical(edge) ? height() : width()) - 1;
    const auto point = [&](double along, double across) {
        return isVertical(edge) ? QPointF(along, across) : QPointF(across, along);
    };
    QPainterPath arrow;
    arrow.addPolygon(QPolygonF(
        {point(arrowAt - arrowHalfWidth, base), point(arrowAt, tip), point(arrowAt + arrowHalfWidth, base)}));
    arrow.closeSubpath();
    return path.united(arrow);
}

void LQPopover::resizeEvent(QResizeEvent*) {
    // Everything outside would be black.
    if (!platform::canSeeThroughWindows())
        setMask(QRegion(outline().toFillPolygon().toPolygon()));
}

void LQPopover::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPainterPath shape = outline();
    painter.fillPath(shape, style->CC2);
    // A valid overlay colour covers box and arrow alike and takes the place of the border.
    if (overlay.isValid())
        painter.fillPath(shape, overlay);
    else
        painter.strokePath(shape, style->CL3);
}

bool LQPopover::event(QEvent* event) {
    // Qt sends this when the content's size hint changes, as the popover has no layout of its own
    // to deal with it.
    if (event->type() == QEvent::LayoutRequest && isVisible())
        place();
    return QWidget::event(event);
}

bool LQPopover::eventFilter(QObject* watched, QEvent* event) {
    if (anchor && watched == anchor->window()) {
        // The anchor's position on the screen depends on its window, so the panel is placed anew.
        if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
            place();
        else if (event->type() == QEvent::Hide || event->type() == QEvent::Close)
            close();
    }
    // The window must still handle its own events.
    return false;
}

void LQPopover::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    // A spontaneous hide comes from the window system, for instance on minimising, and does not
    // end the popover: the filter stays and didClose is not sent.
    if (event->spontaneous())
        return;
    if (anchor)
        anchor->window()->removeEventFilter(this);
    emit didClose();
}

void LQPopover::keyPressEvent(QKeyEvent* event) {
    const bool isArrow = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
    // Only a transient popover treats Escape and the arrow keys specially.
    if (windowType() != Qt::Popup)
        QWidget::keyPressEvent(event);
    else if (event->key() == Qt::Key_Escape)
        close();
    else if (isArrow && !focusWidget())
        focusNextChild(); // into the content, as the tab key does
    else
        QWidget::keyPressEvent(event);
}
