#pragma once

#include <QVariantMap>

// A record's text. An empty one counts as missing, as does a value of another kind: the
// result is null, and an address that isn't null leads somewhere.
inline QString textIn(const QVariantMap& record, const QString& key) {
    const QVariant value = record.value(key);
    const QString text = value.typeId() == QMetaType::QString ? value.toString() : QString();
    return text.isEmpty() ? QString() : text;
}

// One T for each element of a record's list, in its order.
template <class T>
QList<T> listIn(const QVariantMap& record, const QString& key) {
    QList<T> list;
    for (const QVariant& element : record.value(key).toList())
        list << T(element.toMap());
    return list;
}
