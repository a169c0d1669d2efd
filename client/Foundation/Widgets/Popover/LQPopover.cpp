/*
 * Shows a frameless window with an arrow at a rectangle of another view, and draws its ground,
 * line and shadow itself. showRelativeToRect() watches the anchor and its window; their moves,
 * like layout changes of the content, lead to place(), which chooses the side, the geometry and
 * the arrow's position. The shadow's margins, the content's rectangle and the outline are all
 * derived from edge_ and the window's size, so those have to be settled first. Hiding ends the
 * watch and emits didClose().
 */
#include "LQPopover.h"

#include "Widgets/Style/LQStyle.h"
#include "platform/WindowEffects.h"

#include <QBitmap>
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
constexpr int shadowWidth = 14;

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
    // QRect's bottom() and right() are the last pixels inside, hence the steps of 1: an anchor at
    // 100 with height 20 ends at 119, and a panel below it starts at 120.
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

LQPopover::LQPopover(Behavior behavior) : seeThrough_(platform::canSeeThroughWindows()) {
    if (behavior == Transient) {
        setWindowFlags(Qt::Popup | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint);
    } else {
        setWindowFlags(platform::passiveWindow() | Qt::NoDropShadowWindowHint);
        setAttribute(Qt::WA_ShowWithoutActivating);
    }
    setAttribute(Qt::WA_TranslucentBackground);
}

void LQPopover::setContentView(QWidget* view) {
    // Setting the same view again must not reach the delete below.
    if (view == content_)
        return;
    delete std::exchange(content_, view);
    if (!view)
        return;
    view->setParent(this);
    // A child added to a parent that is already visible stays hidden until it is shown.
    view->show();
    place();
}

void LQPopover::setContentSize(const QSize& size) {
    ownContentSize_ = size;
    place();
}

void LQPopover::setOverlayColor(const QColor& color) {
    overlay_ = color;
    update();
}

LQPopover* LQPopover::of(const QWidget* view) {
    return view ? qobject_cast<LQPopover*>(view->window()) : nullptr;
}

// `view` must not be null. Called while open, it moves the panel to the new anchor; the old one is
// left first, while anchor_ still points to it.
void LQPopover::showRelativeToRect(const QRect& rect, QWidget* view, Qt::Edge side) {
    leaveAnchor();
    anchor_ = view;
    anchorRect_ = rect;
    preferredEdge_ = side;
    anchor_->installEventFilter(this);
    // When the window moves, the view inside it gets no move event of its own, so both are
    // watched.
    anchor_->window()->installEventFilter(this);
    connect(anchor_, &QObject::destroyed, this, &QWidget::close);
    place();
    winId(); // makes the window, which has to know whose it is before it shows
    windowHandle()->setTransientParent(anchor_->window()->windowHandle());
    show();
    raise();
}

// Around the panel, but not towards the anchor, which has to stay in reach of the pointer.
QMargins LQPopover::shadowMargins() const {
    if (!seeThrough_)
        return {};
    // A panel below its anchor has no margin at the top and 14 on the other three sides.
    const auto on = [this](Qt::Edge side) { return edge_ == opposite(side) ? 0 : shadowWidth; };
    return {on(Qt::LeftEdge), on(Qt::TopEdge), on(Qt::RightEdge), on(Qt::BottomEdge)};
}

// Does nothing until there are both an anchor and content, so content and size can be set before
// the first showing.
void LQPopover::place() {
    if (!anchor_ || !content_)
        return;
    // The content's minimum size wins where it is larger than the hint. A size with either side at
    // 0 counts as empty.
    const QSize wanted = ownContentSize_.isEmpty() ? content_->sizeHint().expandedTo(content_->minimumSize())
                                                   : ownContentSize_;
    const QRect target(anchor_->mapToGlobal(anchorRect_.topLeft()), anchorRect_.size());
    const QScreen* const screen = anchor_->screen();
    QRect room =
        screen->availableGeometry().adjusted(screenMargin, screenMargin, -screenMargin, -screenMargin);
    // Where nobody tells how far the screen's edge is, a desktop turns a panel over that crosses it.
    if (const QWidget* const window = anchor_->window(); !platform::honorsToolWindows()) {
        // The anchor's window bounds the panel sideways instead, less the shadow's width: a window
        // 400 wide at 100 gives 114 to 485.
        room.setLeft(window->mapToGlobal(QPoint(shadowWidth, 0)).x());
        room.setRight(window->mapToGlobal(QPoint(window->width() - shadowWidth, 0)).x() - 1);
    }
    const auto placeOn = [&](Qt::Edge side) {
        // The arrow's room is added on the axis towards the anchor: content of 200 x 100 below it
        // needs 200 x 108.
        return beside(target, wanted + (isVertical(side) ? QSize(0, arrowLength) : QSize(arrowLength, 0)),
                      side);
    };
    const auto fits = [&](const QRect& place, Qt::Edge side) {
        // Tests just the axis towards the anchor; along the other one the panel can be shifted.
        return isVertical(side) ? place.top() >= room.top() && place.bottom() <= room.bottom()
                                : place.left() >= room.left() && place.right() <= room.right();
    };
    // Starts from the preferred side each time, so a panel that was turned over goes back once
    // there is room. If neither side fits, it stays on the preferred one.
    edge_ = preferredEdge_;
    QRect place = placeOn(edge_);
    if (const QRect other = placeOn(opposite(edge_)); !fits(place, edge_) && fits(other, opposite(edge_))) {
        edge_ = opposite(edge_);
        place = other;
    }
    // The outer max() decides when the panel is larger than the room: its left and top edges then
    // stay in view.
    place.moveLeft(std::max(room.left(), std::min(place.left(), room.right() + 1 - place.width())));
    place.moveTop(std::max(room.top(), std::min(place.top(), room.bottom() + 1 - place.height())));

    const int along =
        isVertical(edge_) ? target.center().x() - place.left() : target.center().y() - place.top();
    const int length = isVertical(edge_) ? place.width() : place.height();
    const int nearest = cornerRadius + arrowHalfWidth;
    // Keeps the arrow 15 from the ends, clear of the round corners. In a panel 20 long both bounds
    // become 10, the middle; without length / 2 they would be 15 and 5, an order std::clamp() does
    // not allow.
    arrowAt_ = std::clamp(along, std::min(nearest, length / 2), std::max(length - nearest, length / 2));
    // Geometry first: contentRect() below is worked out from the window's new size.
    setGeometry(place.marginsAdded(shadowMargins()));
    content_->setGeometry(contentRect());
    update();
}

QRect LQPopover::contentRect() const {
    // The arrow lies on the side towards the anchor.
    return panelRect().adjusted(
        edge_ == Qt::RightEdge ? arrowLength : 0, edge_ == Qt::BottomEdge ? arrowLength : 0,
        edge_ == Qt::LeftEdge ? -arrowLength : 0, edge_ == Qt::TopEdge ? -arrowLength : 0);
}

QPainterPath LQPopover::outline() const {
    const QRect panel = panelRect();
    // Half a pixel inwards puts the line, one pixel wide, on the centres of the pixels.
    const QRectF box = QRectF(contentRect()).adjusted(0.5, 0.5, -0.5, -0.5);
    QPainterPath path;
    path.addRoundedRect(box, cornerRadius, cornerRadius);
    const bool atStart = edge_ == Qt::BottomEdge || edge_ == Qt::RightEdge;
    // One pixel inside the box, so that arrow and box overlap and united() leaves no line between
    // them.
    const double base = isVertical(edge_) ? (atStart ? box.top() + 1 : box.bottom() - 1)
                                          : (atStart ? box.left() + 1 : box.right() - 1);
    // bottom() and right() already lie one pixel short of the edge, so the tip keeps the same
    // distance on all sides.
    const double tip = isVertical(edge_) ? (atStart ? panel.top() + 1 : panel.bottom())
                                         : (atStart ? panel.left() + 1 : panel.right());
    // arrowAt_ counts from the panel without its shadow, and the painter from the window.
    const double middle = arrowAt_ + (isVertical(edge_) ? panel.left() : panel.top());
    // Swaps the axes for the left and right sides, so one triangle serves all four.
    const auto point = [&](double along, double across) {
        return isVertical(edge_) ? QPointF(along, across) : QPointF(across, along);
    };
    QPainterPath arrow;
    arrow.addPolygon(QPolygonF(
        {point(middle - arrowHalfWidth, base), point(middle, tip), point(middle + arrowHalfWidth, base)}));
    arrow.closeSubpath();
    return path.united(arrow);
}

void LQPopover::resizeEvent(QResizeEvent*) {
    if (seeThrough_)
        return;
    // Everything outside would be black. Drawn, as the line around it also takes room.
    QBitmap shape(size());
    // A new bitmap has undefined contents; what stays cleared is cut off the window.
    shape.clear();
    QPainter painter(&shape);
    painter.setBrush(Qt::color1);
    painter.setPen(Qt::color1);
    painter.drawPath(outline());
    painter.end();
    setMask(shape);
}

void LQPopover::paintShadow(QPainter& painter) const {
    // Many faint shapes, each a little larger and fainter, add up to a soft edge.
    // The arrow throws none: it would be cut off at the tip.
    painter.setPen(Qt::NoPen);
    // A pixel near the panel lies under more of the shapes and gets darker. At a spread of 7 the
    // opacity is 0.045 * 0.25, about 0.011; at 14 it would be 0.
    for (int spread = 1; spread < shadowWidth; ++spread) {
        const double rest = 1 - double(spread) / shadowWidth;
        painter.setBrush(QColor::fromRgbF(0, 0, 0, float(0.045 * rest * rest)));
        // The top edge starts 2 lower, so the shadow reaches further below than above.
        painter.drawRoundedRect(contentRect().adjusted(-spread, 2 - spread, spread, spread),
                                cornerRadius + spread, cornerRadius + spread);
    }
}

void LQPopover::paintEvent(QPaintEvent* event) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    if (!seeThrough_) // else pixels half covered at the edge are black
        painter.fillRect(rect(), style->CL3);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPainterPath shape = outline();
    // Not for each change of the content.
    if (seeThrough_ && !contentRect().contains(event->rect()))
        paintShadow(painter);
    painter.fillPath(shape, style->CC2);
    // An overlay takes the place of the line around the panel. A default QColor is invalid and
    // means none.
    if (overlay_.isValid())
        painter.fillPath(shape, overlay_);
    else
        painter.strokePath(shape, style->CL3);
}

bool LQPopover::event(QEvent* event) {
    // The content may want another size. While hidden this can wait, as showing places the panel
    // anew.
    if (event->type() == QEvent::LayoutRequest && isVisible())
        place();
    return QWidget::event(event);
}

bool LQPopover::eventFilter(QObject* watched, QEvent* event) {
    if (!anchor_ || (watched != anchor_ && watched != anchor_->window()))
        return false;
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
        place();
    else if (event->type() == QEvent::Hide || event->type() == QEvent::Close)
        close();
    // The events are watched, not taken: the anchor still handles them.
    return false;
}

// anchor_ itself stays set. A second call finds nothing left to remove.
void LQPopover::leaveAnchor() {
    if (!anchor_)
        return;
    disconnect(anchor_, &QObject::destroyed, this, nullptr);
    anchor_->removeEventFilter(this);
    anchor_->window()->removeEventFilter(this);
}

void LQPopover::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    // A spontaneous hide comes from the window system, as when minimized, and does not count as
    // closing.
    if (event->spontaneous())
        return;
    leaveAnchor();
    emit didClose();
}

void LQPopover::keyPressEvent(QKeyEvent* event) {
    const bool isArrow = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
    // The keys below are for the transient kind; the other passes all of them on.
    if (windowType() != Qt::Popup)
        QWidget::keyPressEvent(event);
    else if (event->key() == Qt::Key_Escape)
        close();
    else if (isArrow && !focusWidget())
        focusNextChild(); // into the content, as the tab key does
    else
        QWidget::keyPressEvent(event);
}

void LQPopover::mousePressEvent(QMouseEvent* event) {
    // To the eye the shadow lies outside.
    if (windowType() == Qt::Popup && !outline().contains(event->position()))
        close();
    else
        QWidget::mousePressEvent(event);
}
