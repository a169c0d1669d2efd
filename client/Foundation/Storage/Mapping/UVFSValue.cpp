/*
 * Converts property values to what a column stores and back: dates to numbers, images to PNG,
 * archived values to an encoded form.
 */
#include "UVFSValue.h"

#include "platform/Archive.h"

#include <QBuffer>
#include <QImage>

QVariant UVFSValue::toColumn(const UVFSProperty& property, const QVariant& value) {
    const bool isNumber = property.type == UVFSProperty::Integer || property.type == UVFSProperty::Boolean;
    // A number or boolean without a value is stored as 0, so it comes back as 0 or false and no
    // longer as invalid.
    if (!value.isValid())
        return isNumber ? 0 : QVariant();
    switch (property.type) {
    case UVFSProperty::Date:
        return dateToColumn(value.toDateTime());
    case UVFSProperty::Image: {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        return value.value<QImage>().save(&file, "PNG") ? file.data() : QVariant();
    }
    case UVFSProperty::Archived:
        return platform::archive::encode(value);
    default:
        return value;
    }
}

// Seconds since 1970 with the milliseconds as a fraction: 1500 ms becomes 1.5. UVFSQuery::where()
// uses it too, so that dates compare in the stored form.
QVariant UVFSValue::dateToColumn(const QDateTime& date) {
    return date.isValid() ? QVariant(double(date.toMSecsSinceEpoch()) / 1000) : QVariant();
}

QVariant UVFSValue::fromColumn(const UVFSProperty& property, const QVariant& column) {
    if (!column.isValid())
        return {};
    switch (property.type) {
    case UVFSProperty::Boolean:
        return column.toBool();
    case UVFSProperty::Date:
        // Rounded, since the product can fall just short of the whole millisecond.
        return QDateTime::fromMSecsSinceEpoch(qRound64(column.toDouble() * 1000));
    case UVFSProperty::Image:
        return QImage::fromData(column.toByteArray(), "PNG");
    case UVFSProperty::Archived:
        return platform::archive::decode(column.toByteArray()).value_or(QVariant());
    default:
        return column;
    }
}
