/*
 * Walks the window's focus chain from one view until another qualifies or the walk is back where
 * it began.
 */
#include "LQFocusOrder.h"

#include <QWidget>

void LQMoveFocus(QWidget* from, bool next, const std::function<bool(const QWidget*)>& takesPart) {
    const auto isReached = [&](const QWidget* view) {
        return (view->focusPolicy() & Qt::TabFocus) && !view->focusProxy() && view->isEnabled() &&
               view->isVisibleTo(from->window()) && takesPart(view);
    };
    // Stepping before testing leaves `from` for last, so the loop ends even when no view
    // qualifies.
    QWidget* to = from;
    do
        to = next ? to->nextInFocusChain() : to->previousInFocusChain();
    while (to != from && !isReached(to));
    to->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}
