/*
 * Gives Qt's accessibility layer a list for a table and list items for its cells. The factory
 * makes the interfaces on demand, and they read name and state from the live widgets. Keyboard
 * moves are reported separately through announceRow().
 */
#include "TableAccessible.h"

#include "LQTableView.h"
#include "Widgets/Label/LQLabel.h"

#include <QAccessibleWidget>

using namespace Qt::StringLiterals;

namespace {

class CellAccessible : public QAccessibleWidget {
public:
    explicit CellAccessible(LQTableViewCell* cell)
        : QAccessibleWidget(cell, QAccessible::ListItem), cell_(cell) {}

    QString text(QAccessible::Text kind) const override {
        const QString own = QAccessibleWidget::text(kind);
        // A name set on the widget itself wins. Otherwise the visible labels at any depth are
        // joined, so "Title" and "3 min" read as "Title, 3 min".
        if (kind != QAccessible::Name || !own.isEmpty())
            return own;
        QStringList parts;
        for (const LQLabel* const label : cell_->findChildren<LQLabel*>())
            if (label->isVisible() && !label->text().isEmpty())
                parts << label->text();
        return parts.join(u", "_s);
    }

    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.selectable = state.focusable = true;
        state.selected = cell_->isSelected();
        // The highlight stands in for focus, so that the state agrees with the Focus event from
        // announceRow().
        state.focused = cell_->isHighlighted();
        return state;
    }

private:
    LQTableViewCell* cell_;
};

QAccessibleInterface* makeAccessible(const QString&, QObject* object) {
    if (auto* const cell = qobject_cast<LQTableViewCell*>(object))
        return new CellAccessible(cell);
    if (auto* const table = qobject_cast<LQTableView*>(object))
        return new QAccessibleWidget(table, QAccessible::List);
    // Null lets Qt go on to its other factories for this object.
    return nullptr;
}

} // namespace

void installTableAccessible() {
    QAccessible::installFactory(makeAccessible); // Qt passes over repetitions
}

void announceRow(LQTableViewCell* cell) {
    if (!QAccessible::isActive())
        return;
    QAccessibleEvent focus(cell, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}
