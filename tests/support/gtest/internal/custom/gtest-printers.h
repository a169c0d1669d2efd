#pragma once

// GoogleTest includes this where it looks for a program's own printers. It knows none of Qt's
// values, and shows a text that isn't as expected as a list of bytes.
#if __has_include(<QDebug>)
#include <QDebug>

template <class Value>
    requires requires(QDebug debug, const Value& value) { debug << value; }
void PrintTo(const Value& value, std::ostream* out) {
    *out << QDebug::toString(value).toStdString();
}
#endif
