#pragma once

#include <QVariantMap>

#include <optional>

// XML property lists with a dictionary at the top, as the client's older files
// have them: texts, numbers, booleans, data, dictionaries and lists.
namespace propertylist {

std::optional<QVariantMap> read(const QByteArray& xml); // nothing when damaged
QByteArray write(const QVariantMap& values);

} // namespace propertylist
