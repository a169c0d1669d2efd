#pragma once

#include <QVariantMap>

// A record's text; a value of another kind counts as missing.
inline QString textIn(const QVariantMap& record, const QString& key) {
    const QVariant value = record.value(key);
    return value.typeId() == QMetaType::QString ? value.toString() : QString();
}

// One T for each element of a record's list, in its order.
template <class T>
QList<T> listIn(const QVariantMap& record, const QString& key) {
    QList<T> list;
    for (const QVariant& element : record.value(key).toList())
        list << T(element.toMap());
    return list;
}
