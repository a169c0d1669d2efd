#pragma once

#include "UVFSEntity.h"

#include <QDateTime>

// A property's value as its column holds it, and back.
namespace UVFSValue {

QVariant toColumn(const UVFSProperty& property, const QVariant& value);
QVariant dateToColumn(const QDateTime& date);
QVariant fromColumn(const UVFSProperty& property, const QVariant& column);

} // namespace UVFSValue
