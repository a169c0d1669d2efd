/*
 * Draws pop-up menus with rounded corners and keeps their rows in step with the current item. One
 * proxy style shared by the menus paints ground, separators and scroll arrows, while the items can
 * be LQMenuRow widgets that paint their own highlight. LQMenu lets QMenu handle an event first and
 * then tells its rows which action is current. When it hides, it sends the leave events that
 * widgets outside the menus have missed.
 */
#include "LQMenu.h"

#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QHoverEvent>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>

using namespace Qt::StringLiterals;

namespace {
constexpr double cornerRadius = 6;
constexpr int verticalMargin = 6;
constexpr int scrollerHeight = 10;
// A menu longer than the screen scrolls; by itself Qt would fill the screen with columns.
class MenuStyle : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        return hint == SH_Menu_Scrollable ? 1 : QProxyStyle::styleHint(hint, option, widget, result);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        return metric == PM_MenuScrollerHeight ? scrollerHeight
                                               : QProxyStyle::pixelMetric(metric, option, widget);
    }
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        // The ground brings its own border, so PE_FrameMenu is left unpainted; Qt's frame would go
        // over the rounded outline.
        if (element == PE_PanelMenu)
            drawGround(*painter, option->rect);
        else if (element != PE_FrameMenu)
            QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        const bool isSeparator = item && item->menuItemType == QStyleOptionMenuItem::Separator;
        if (element == CE_MenuScroller)
            drawScroller(*painter, option->rect, option->state & State_DownArrow);
        else if (element == CE_MenuItem && isSeparator)
            painter->fillRect(12, option->rect.center().y(), widget->width() - 24, 1,
                              LQStyle::currentStyle()->CL1);
        else if (element != CE_MenuEmptyArea)
            QProxyStyle::drawControl(element, option, painter, widget);
    }

private:
    static void drawGround(QPainter& painter, const QRect& rect) {
        const auto style = LQStyle::currentStyle();
        painter.save();
        if (!platform::canSeeThroughWindows()) // else pixels half covered by the corners are black
            painter.fillRect(rect, style->CL3);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(style->CL3);
        painter.setBrush(style->CC2);
        // Half a pixel in, the one-pixel pen falls on pixel centres and the outline stays sharp: a
        // width of 100 is drawn from 0.5 to 99.5.
        painter.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
        painter.restore();
    }
    static void drawScroller(QPainter& painter, const QRect& rect, bool down) {
        const auto style = LQStyle::currentStyle();
        painter.fillRect(rect, style->CC2);
        const QImage arrow = LQImageUtils::imageNamed(u"common-arrow-down-16"_s);
        QRectF place({}, LQImageUtils::sizeInPoints(arrow));
        place.moveCenter(QRectF(rect).center());
        // mirrored() turns the picture upside down, so one arrow serves both ends of the menu.
        painter.drawImage(place,
                          LQImageUtils::imageWithTintColor(down ? arrow : arrow.mirrored(), style->CB1));
    }
};

QStyle* menuStyle() {
    // QWidget::setStyle() takes no ownership, so the style belongs to the application object. The
    // QPointer turns null when that object deletes it, and a later call makes a new one.
    static QPointer<QStyle> style;
    if (!style) {
        style = new MenuStyle;
        style->setParent(qApp);
    }
    return style;
}

} // namespace

LQMenu::LQMenu(QWidget* parent) : QMenu(parent) {
    setStyle(menuStyle());
    setWindowFlags(Qt::Popup | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint);
    // Leaves the pixels outside the rounded corners clear, where the platform can show windows
    // that way.
    setAttribute(Qt::WA_TranslucentBackground);
    setContentsMargins(0, verticalMargin, 0, verticalMargin);
}

bool LQMenu::event(QEvent* event) {
    const QPointer<LQMenu> alive(this); // an item may have ended it
    // QMenu goes first, because it is what moves activeAction(); refreshing before it would light
    // the previous row.
    const bool handled = QMenu::event(event);
    if (!alive)
        return handled;
    // Qt announces which item becomes current, but not that none is.
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::KeyPress:
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::Show:
    // QMenu also acts on timers of its own, such as the delay before a submenu opens, so the
    // current item can change without any input.
    case QEvent::Timer:
        refreshRows();
        // A key that opens a submenu goes on to its first item.
        if (const QAction* const current = activeAction())
            if (auto* const submenu = qobject_cast<LQMenu*>(current->menu()); submenu && submenu->isVisible())
                submenu->refreshRows();
        break;
    default:
        break;
    }
    return handled;
}

void LQMenu::refreshRows() {
    // Separators and other actions without an LQMenuRow are passed over. With no current action
    // the comparison fails for all rows, and the last highlight goes out.
    for (QAction* const action : actions())
        if (auto* const item = qobject_cast<QWidgetAction*>(action))
            if (auto* const row = qobject_cast<LQMenuRow*>(item->defaultWidget()))
                row->refresh(*action, action == activeAction());
}

void LQMenu::resizeEvent(QResizeEvent* event) {
    QMenu::resizeEvent(event);
    if (platform::canSeeThroughWindows())
        return;
    // The corners would be black.
    setMask(LQWindow::roundedRegion(rect(), cornerRadius));
}

// While a menu is open nothing else hears that the pointer has left, and would stay lit.
void LQMenu::hideEvent(QHideEvent* event) {
    QMenu::hideEvent(event);
    for (QWidget* const widget : QApplication::allWidgets()) {
        // Where a click has opened the menu, Qt has only told of the first of the two.
        const bool hovers = widget->testAttribute(Qt::WA_Hover) && widget->isVisible();
        // Passes over widgets that show no sign of hover, those in menus, such as the parent of a
        // submenu, and those the pointer really is over. The pointer's position is asked for
        // afresh, since underMouse() is the very state that may be out of date.
        if ((!widget->underMouse() && !hovers) || qobject_cast<QMenu*>(widget->window()) ||
            widget->rect().contains(widget->mapFromGlobal(QCursor::pos())))
            continue;
        QEvent leave(QEvent::Leave);
        QApplication::sendEvent(widget, &leave);
        if (hovers) { // which is what has it painted anew
            // The position (-1, -1) lies outside the widget, as it would after a real leave.
            QHoverEvent hover(QEvent::HoverLeave, {-1, -1}, {-1, -1}, {-1, -1});
            QApplication::sendEvent(widget, &hover);
        }
    }
}

LQMenuRow::LQMenuRow() {
    // Pointer events fall through to the menu, which needs them to find the item under the
    // pointer.
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void LQMenuRow::refresh(const QAction& action, bool value) {
    // A disabled item can be the current one but isn't lit, and itemDidChange() is told the same.
    highlighted_ = value && action.isEnabled();
    itemDidChange(action, highlighted_);
    update();
}

void LQMenuRow::changeEvent(QEvent* event) {
    // Rows choose their colours again through the same method as for a new style, so an override
    // can go by isEnabled().
    if (event->type() == QEvent::EnabledChange)
        viewDidChangeStyle();
}

void LQMenuRow::paintEvent(QPaintEvent*) {
    if (!highlighted_)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(LQStyle::currentStyle()->CA0);
    // Leaves 4 pixels free on both sides: 192 wide in a row of 200. Child widgets are painted
    // after their parent, so they lie on top of it.
    painter.drawRoundedRect(rect().adjusted(4, 0, -4, 0), 2, 2);
}
