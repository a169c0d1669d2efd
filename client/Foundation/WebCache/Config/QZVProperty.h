/*
 * Turns records into JSON and back by walking the property list that a record type supplies.
 * toDictionary asks each property's getter and skips undefined results; fill looks up each path
 * and hands what it finds to the setter. The getters and setters made by property() lead to
 * toValue and read, which choose the form by the member's type at compile time and call back into
 * toDictionary and fill for nested records. A type that fits no special branch is treated as a
 * text.
 */
#pragma once

#include <QJsonArray>
#include <QJsonObject>

#include <cmath>
#include <type_traits>

// Records as JSON and back. A record lists its properties once, in
// `properties()`; numbers and records are always written, texts and collections of
// them when there are any, and flags are the numbers 0 and 1. Of a document, what is
// missing or of another kind leaves the property as it was; only a record becomes a new one.
template <class Record>
struct QZVProperty {
    const char* name;                        // "a.b": b in the object a
    QJsonValue (*get)(const Record& record); // undefined: not written
    void (*set)(Record& record, const QJsonValue& value);
};

namespace QZVSerializable {

// Having a static properties() is all that makes a type a record.
template <class T>
concept IsRecord = requires {
    T::properties();
};
template <class T>
concept IsRecordList = requires {
    requires IsRecord<typename T::value_type>;
};
template <class T>
concept IsRecordMap = requires {
    requires IsRecord<typename T::mapped_type>;
};

// Declared ahead because toValue and fromValue need them for nested records, while their
// definitions further down lead back here.
template <class Record>
QJsonObject toDictionary(const Record& record);
template <class Record>
void fill(Record& record, const QJsonObject& document);

// `key`: under which it stands among others; some records are named by it.
template <class Record>
Record fromValue(const QJsonValue& value, const QString& key) {
    // A record type with its own fromDictionary builds itself and receives the key. Others start
    // from their default values; a value that is no object fills in nothing and leaves those
    // defaults.
    if constexpr (requires { Record::fromDictionary(value.toObject(), key); })
        return Record::fromDictionary(value.toObject(), key);
    Record record;
    fill(record, value.toObject());
    return record;
}

template <class T>
QJsonValue toValue(const T& field) {
    // bool has to be tested before the integers, since it counts as an integral type as well.
    if constexpr (std::is_same_v<T, bool>)
        return int(field);
    else if constexpr (std::is_integral_v<T>)
        return qint64(field);
    else if constexpr (std::is_arithmetic_v<T>)
        return field;
    else if constexpr (std::is_same_v<T, QStringList>)
        return field.isEmpty() ? QJsonValue(QJsonValue::Undefined) : QJsonArray::fromStringList(field);
    else if constexpr (IsRecord<T>)
        return toDictionary(field);
    else if constexpr (IsRecordMap<T>) {
        QJsonObject records;
        for (auto record = field.begin(); record != field.end(); ++record)
            records.insert(record.key(), toDictionary(*record));
        return records;
    } else if constexpr (IsRecordList<T>) {
        QJsonArray records;
        for (const auto& record : field)
            records << toDictionary(record);
        return records;
    } else
        return field.isEmpty() ? QJsonValue(QJsonValue::Undefined) : QJsonValue(field);
}

template <class T>
void read(T& field, const QJsonValue& value) {
    if constexpr (std::is_arithmetic_v<T>) {
        // JSON true and false are accepted for numbers, as 1 and 0.
        const QJsonValue number = value.isBool() ? QJsonValue(int(value.toBool())) : value;
        if (!number.isDouble())
            return;
        if constexpr (std::is_floating_point_v<T>)
            field = number.toDouble();
        else if (const double real = number.toDouble(); std::abs(real) < 9e18) { // else no qint64
            // A fraction is cut towards zero: 3.7 becomes 3. A negative number for an unsigned
            // member is refused and the old value stays, so -1 doesn't turn into a huge number;
            // this covers bool too.
            if (const qint64 whole = number.toInteger(qint64(real)); !std::is_unsigned_v<T> || whole >= 0)
                field = T(whole);
        }
    } else if constexpr (std::is_same_v<T, QStringList>) {
        if (!value.isArray())
            return;
        // Cleared only once the value is known to be an array. Elements that aren't texts are left
        // out, so the list may be shorter than the array.
        field.clear();
        for (const QJsonValue element : value.toArray()) {
            if (element.isString())
                field << element.toString();
        }
    } else if constexpr (std::is_same_v<T, QJsonObject>) {
        if (value.isObject())
            field = value.toObject();
    } else if constexpr (IsRecord<T>) {
        field = fromValue<T>(value, {});
    } else if constexpr (IsRecordMap<T>) {
        if (!value.isObject())
            return;
        // The map is replaced, not merged: entries missing from the document are gone afterwards.
        field.clear();
        const QJsonObject records = value.toObject();
        for (auto record = records.begin(); record != records.end(); ++record)
            field.insert(record.key(), fromValue<typename T::mapped_type>(*record, record.key()));
    } else if constexpr (IsRecordList<T>) {
        if (!value.isArray())
            return;
        field.clear();
        // Records in a list have no key of their own and get their position instead: "0", "1" and
        // so on.
        for (const QJsonValue record : value.toArray())
            field << fromValue<typename T::value_type>(record, QString::number(field.size()));
    } else if (value.isString()) {
        field = value.toString();
    }
}

template <class Record, auto Member>
constexpr QZVProperty<Record> property(const char* name) {
    // The member is a template argument, so the lambdas capture nothing and can become the plain
    // function pointers that QZVProperty holds.
    return {name, [](const Record& record) { return toValue(record.*Member); },
            [](Record& record, const QJsonValue& value) { read(record.*Member, value); }};
}

// For properties that keep a rule.
template <class Record, auto Member, auto Rule>
constexpr QZVProperty<Record> property(const char* name) {
    // Rule takes the place of read and gets the raw value, so it has to deal with a value of the
    // wrong kind itself.
    return {name, [](const Record& record) { return toValue(record.*Member); },
            [](Record& record, const QJsonValue& value) { Rule(record, value); }};
}

// "a.b" looks up a, then b inside it. If a is missing or no object, the search goes on in an empty
// object and ends as undefined.
inline QJsonValue valueAt(const QJsonObject& document, QLatin1String path) {
    const qsizetype dot = path.indexOf(u'.');
    return dot < 0 ? document[path] : valueAt(document[path.first(dot)].toObject(), path.sliced(dot + 1));
}

inline void insertAt(QJsonObject& document, QLatin1String path, const QJsonValue& value) {
    const qsizetype dot = path.indexOf(u'.');
    if (dot < 0) {
        document.insert(path, value);
        return;
    }
    // toObject gives a copy, so the inner object has to be put back after the change. Starting
    // from the existing one keeps "a.b" when "a.c" is written next.
    QJsonObject inner = document[path.first(dot)].toObject();
    insertAt(inner, path.sliced(dot + 1), value);
    document.insert(path.first(dot), inner);
}

template <class Record>
void fill(Record& record, const QJsonObject& document) {
    for (const QZVProperty<Record>& property : Record::properties()) {
        const QJsonValue value = valueAt(document, QLatin1String(property.name));
        // Only an absent key is skipped. A JSON null is passed on: read ignores it for numbers,
        // texts and collections, but a nested record is reset to its defaults by it.
        if (!value.isUndefined())
            property.set(record, value);
    }
}

template <class Record>
QJsonObject toDictionary(const Record& record) {
    QJsonObject document;
    for (const QZVProperty<Record>& property : Record::properties()) {
        const QJsonValue value = property.get(record);
        if (!value.isUndefined())
            insertAt(document, QLatin1String(property.name), value);
    }
    return document;
}

} // namespace QZVSerializable
