#include "LQAnnouncement.h"

#include <QAccessibleWidget>

namespace {

constexpr char roleProperty[] = "lqAccessibleRole";

QAccessibleInterface* makeAccessible(const QString&, QObject* object) {
    const QVariant role = object->property(roleProperty);
    return role.isValid()
               ? new QAccessibleWidget(static_cast<QWidget*>(object), QAccessible::Role(role.toInt()))
               : nullptr;
}

} // namespace

void LQSetAccessibleRole(QWidget* view, QAccessible::Role role) {
    view->setProperty(roleProperty, int(role));
    QAccessible::installFactory(makeAccessible); // Qt passes over repetitions
}

void LQAnnounce(QWidget* view) {
    // Readers on Linux wait for an alert that appears, others for the alert itself.
    for (const auto event : {QAccessible::ObjectShow, QAccessible::Alert}) {
        QAccessibleEvent announcement(view, event);
        QAccessible::updateAccessibility(&announcement);
    }
}
