#pragma once

#include <QVariant>

#include <optional>

// Native values as the JSON text that pages get.
namespace PageJson {

// Nothing when it is neither a map nor a list, or holds what JSON can't.
std::optional<QString> compact(const QVariant& value);
// Leaves out what JSON can't hold.
QString lenient(const QVariantMap& values);
QString literal(const QString& text); // quoted, for a script

} // namespace PageJson
