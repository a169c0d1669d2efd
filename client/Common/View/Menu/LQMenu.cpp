/*
 * Paints a QMenu's panel and separators itself and leaves the items to row widgets held by
 * QWidgetActions. After the events that may move the current item, the menu tells each LMenuRow
 * whether it is the current one. The row then updates its content and draws its own highlight.
 */
#include "LQMenu.h"

#include "Style/LQStyle.h"
#include "WindowEffects.h"

#include <QPainter>
#include <QPainterPath>

namespace {
constexpr double cornerRadius = 6;
constexpr int verticalMargin = 6;
} // namespace

LQMenu::LQMenu(QWidget* parent) : QMenu(parent) {
    setWindowFlags(Qt::Popup | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint);
    // Lets the desktop show around the rounded corners; where that is impossible, resizeEvent cuts
    // them off with a mask.
    setAttribute(Qt::WA_TranslucentBackground);
    setContentsMargins(0, verticalMargin, 0, verticalMargin);
}

bool LQMenu::event(QEvent* event) {
    const QPointer<LQMenu> alive(this); // an item may have ended it
    // Handling the event can trigger an action whose code deletes this menu, so no member may be
    // touched before the check below.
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

// Compares every row with the active action, so the row that lost the highlight is cleared in the
// same pass. Actions without an LQMenuRow are skipped.
void LQMenu::refreshRows() {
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
    QPainterPath shape;
    shape.addRoundedRect(rect(), cornerRadius, cornerRadius);
    setMask(QRegion(shape.toFillPolygon().toPolygon()));
}

void LQMenu::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(style->CL3);
    painter.setBrush(style->CC2);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
    // QMenu's own painting is not called, so an action that has no widget and is no separator
    // stays blank. The lines keep 12 free at both ends: a menu 200 wide gets one of 176.
    for (QAction* const action : actions())
        if (action->isSeparator())
            painter.fillRect(12, actionGeometry(action).center().y(), width() - 24, 1, style->CL1);
}

LQMenuRow::LQMenuRow() {
    // The mouse goes through to the menu, which needs it to track the current item and trigger it.
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void LQMenuRow::refresh(const QAction& action, bool value) {
    // A disabled action can be current, but its row is not highlighted.
    highlighted = value && action.isEnabled();
    itemDidChange(action, highlighted);
    update();
}

void LQMenuRow::changeEvent(QEvent* event) {
    // The row's colours may depend on whether it is enabled, so it gets the same call as for a
    // change of style.
    if (event->type() == QEvent::EnabledChange)
        viewDidChangeStyle();
}

void LQMenuRow::paintEvent(QPaintEvent*) {
    if (!highlighted)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(LQStyle::currentStyle()->CA0);
    painter.drawRoundedRect(rect().adjusted(4, 0, -4, 0), 2, 2);
}
