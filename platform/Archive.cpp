/*
 * Turns QVariants into CBOR bytes and back. toCbor() and fromCbor() walk lists and maps
 * recursively and ask the shared registry for types with an encoder and decoder of their own. Such
 * values travel as a tagged pair of name and content, so a type must be registered under the same
 * name before its bytes are decoded.
 */
#include "Archive.h"

#include <QCborArray>
#include <QCborMap>
#include <QHash>
#include <QReadWriteLock>

namespace platform::archive {

namespace {

// The registered tag for "an object of a named type": [name, value].
constexpr QCborTag namedObject{27};

struct Type {
    QString name;
    Encoder encode;
    Decoder decode;
};

struct Registry {
    QReadWriteLock lock;
    QHash<int, Type> byMetaType;
    QHash<QString, int> byName;

    // Returns a copy, so the lock is free again before the encoder or decoder runs, and these may
    // use the registry themselves.
    std::optional<Type> find(int metaType) {
        const QReadLocker locker(&lock);
        const auto type = byMetaType.constFind(metaType);
        return type == byMetaType.constEnd() ? std::nullopt : std::optional(*type);
    }
    std::optional<Type> find(const QString& name) {
        const QReadLocker locker(&lock);
        const auto id = byName.constFind(name);
        return id == byName.constEnd() ? std::nullopt : std::optional(byMetaType.value(*id));
    }
};

Registry& registry() {
    static Registry types;
    return types;
}

QCborValue toCbor(const QVariant& value) {
    // Asked first, so a registration also takes precedence over the built-in handling of lists and
    // maps.
    if (const auto type = registry().find(value.typeId()))
        return QCborValue(namedObject, QCborArray{type->name, type->encode(value)});
    switch (value.typeId()) {
    case QMetaType::QVariantList:
    // Both kinds become a plain array, so a QStringList comes back as a QVariantList.
    case QMetaType::QStringList: {
        QCborArray array;
        for (const auto& element : value.toList())
            array.append(toCbor(element));
        return array;
    }
    case QMetaType::QVariantMap: {
        QCborMap map;
        const auto entries = value.toMap();
        for (auto entry = entries.begin(); entry != entries.end(); ++entry)
            map.insert(entry.key(), toCbor(entry.value()));
        return map;
    }
    default:
        return QCborValue::fromVariant(value);
    }
}

QVariant fromCbor(const QCborValue& value) {
    if (value.isArray()) {
        QVariantList list;
        for (const auto& element : value.toArray())
            list.append(fromCbor(element));
        return list;
    }
    if (value.isMap()) {
        QVariantMap map;
        for (const auto& [key, element] : value.toMap()) {
            // Entries with other keys are dropped, as a QVariantMap has only text keys.
            if (key.isString())
                map.insert(key.toString(), fromCbor(element));
        }
        return map;
    }
    if (value.isTag() && value.tag() == namedObject) {
        const auto parts = value.taggedValue().toArray();
        // A malformed tag can leave parts empty; at() then gives an undefined value, and the size
        // check refuses it.
        const auto type = registry().find(parts.at(0).toString());
        return type && parts.size() == 2 ? type->decode(parts.at(1)) : QVariant();
    }
    return value.isNull() || value.isUndefined() ? QVariant() : value.toVariant();
}

} // namespace

void registerType(int metaType, const QString& name, Encoder encode, Decoder decode) {
    auto& types = registry();
    const QWriteLocker locker(&types.lock);
    types.byMetaType.insert(metaType, {name, std::move(encode), std::move(decode)});
    // An earlier name of the same type stays: registered as "A", then as "B", it is written as "B"
    // and read under both.
    types.byName.insert(name, metaType);
}

QByteArray encode(const QVariant& value) {
    return toCbor(value).toCbor();
}

std::optional<QVariant> decode(const QByteArray& bytes) {
    QCborParserError error;
    const auto root = QCborValue::fromCbor(bytes, &error);
    // Bytes left over count as damage: a value that ends after 5 of 7 bytes gives nothing.
    if (error.error != QCborError::NoError || error.offset != bytes.size())
        return std::nullopt;
    return fromCbor(root);
}

} // namespace platform::archive
