#pragma once

#include <QCborValue>
#include <QVariant>

#include <functional>
#include <optional>

namespace platform {

// Values as bytes and back: CBOR for numbers, texts, bytes, dates, lists and
// maps, and for those types that were registered, by name. Bytes may come from
// a damaged file: what can't be read gives nothing, an unregistered type inside
// gives an invalid value in its place.
namespace archive {

using Encoder = std::function<QCborValue(const QVariant&)>;
using Decoder = std::function<QVariant(const QCborValue&)>; // an invalid QVariant refuses the value

void registerType(int metaType, const QString& name, Encoder encode, Decoder decode);

template <class T>
void registerType(const QString& name, std::function<QCborValue(const T&)> encode,
                  std::function<std::optional<T>(const QCborValue&)> decode) {
    registerType(
        qMetaTypeId<T>(), name, [encode](const QVariant& value) { return encode(value.value<T>()); },
        [decode](const QCborValue& value) {
            auto decoded = decode(value);
            return decoded ? QVariant::fromValue(*std::move(decoded)) : QVariant();
        });
}

QByteArray encode(const QVariant& value);
std::optional<QVariant> decode(const QByteArray& bytes);

} // namespace archive
} // namespace platform
