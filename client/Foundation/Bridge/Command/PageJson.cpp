/*
 * Turns native values into JSON text through one recursive conversion, which drops what JSON can't
 * hold and notes that it did. The strict form gives up on such a loss, the lenient one accepts it,
 * and a single string is quoted by way of a list.
 */
#include "PageJson.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <cmath>

namespace PageJson {

namespace {

// `whole` becomes false when something had to be left out.
QJsonValue convert(const QVariant& value, bool& whole) {
    switch (value.typeId()) {
    case QMetaType::QVariantMap: {
        QJsonObject object;
        for (const auto& [key, entry] : value.toMap().asKeyValueRange()) {
            // Undefined marks an entry to drop. In a list the later ones move up: 1, NaN, 3
            // becomes [1,3].
            if (const QJsonValue converted = convert(entry, whole); !converted.isUndefined())
                object.insert(key, converted);
        }
        return object;
    }
    case QMetaType::QVariantList:
    case QMetaType::QStringList: {
        QJsonArray array;
        for (const QVariant& entry : value.toList()) {
            if (const QJsonValue converted = convert(entry, whole); !converted.isUndefined())
                array.append(converted);
        }
        return array;
    }
    case QMetaType::Double:
    case QMetaType::Float:
        // JSON has no NaN or infinity, so these fall through to the loss below.
        if (std::isfinite(value.toDouble()))
            return value.toDouble();
        break;
    case QMetaType::Nullptr:
        return QJsonValue::Null;
    case QMetaType::QString:
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return QJsonValue::fromVariant(value);
    default:
        break;
    }
    whole = false;
    return QJsonValue::Undefined;
}

} // namespace

std::optional<QString> compact(const QVariant& value) {
    bool whole = true;
    const QJsonValue json = convert(value, whole);
    // One lost value at any depth is enough to refuse the whole, and so is a bare string or
    // number.
    if (!whole || !(json.isObject() || json.isArray()))
        return {};
    const QJsonDocument document =
        json.isObject() ? QJsonDocument(json.toObject()) : QJsonDocument(json.toArray());
    return QString::fromUtf8(document.toJson(QJsonDocument::Compact));
}

QString lenient(const QVariantMap& values) {
    bool whole = true;
    return QString::fromUtf8(QJsonDocument(convert(values, whole).toObject()).toJson());
}

QString literal(const QString& text) {
    // A document holds only an object or a list, so the text is wrapped and the brackets are cut
    // off again: a"b becomes ["a\"b"], then "a\"b".
    const QByteArray list = QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1, list.size() - 2));
}

} // namespace PageJson
