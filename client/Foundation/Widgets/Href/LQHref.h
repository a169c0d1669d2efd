#pragma once

#include "LQCommon.h"

#include <QObject>
#include <QVariant>

// Makes controls follow a command URL when they are clicked.
namespace LQHref {

inline QString of(const QObject* control) {
    return control->property("href").toString();
}

// For anything with a signal clicked(). A later href replaces the earlier one.
template <class Control>
void set(Control* control, const QString& href) {
    const bool connected = control->property("href").isValid();
    control->setProperty("href", href);
    if (!connected)
        QObject::connect(control, &Control::clicked, control,
                         [control] { LQCommon::postHrefDidClick(control, of(control)); });
}

} // namespace LQHref
