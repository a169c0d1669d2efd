#include "UVFSValue.h"

#include "platform/Archive.h"

#include <QDateTime>

QVariant UVFSValue::toColumn(const UVFSProperty& property, const QVariant& value) {
    if (!value.isValid())
        return property.type == UVFSProperty::Integer ? 0 : QVariant();
    if (property.type == UVFSProperty::Date)
        return double(value.toDateTime().toMSecsSinceEpoch()) / 1000;
    if (property.type == UVFSProperty::Archived)
        return platform::archive::encode(value);
    return value;
}

QVariant UVFSValue::fromColumn(const UVFSProperty& property, const QVariant& column) {
    if (!column.isValid())
        return {};
    if (property.type == UVFSProperty::Date)
        return QDateTime::fromMSecsSinceEpoch(qRound64(column.toDouble() * 1000));
    if (property.type == UVFSProperty::Archived)
        return platform::archive::decode(column.toByteArray()).value_or(QVariant());
    return column;
}
