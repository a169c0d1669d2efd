#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// Small named values that the file system keeps with a file; they go where it goes.
namespace platform::file_attribute {

std::optional<QByteArray> value(const QString& path, const QByteArray& name);
// False where the file system has no room for such.
bool setValue(const QString& path, const QByteArray& name, const QByteArray& value);

} // namespace platform::file_attribute
