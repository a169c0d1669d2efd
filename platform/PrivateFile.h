#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

// Replaces the file as a whole, readable by its owner alone: a crash or a full
// disk leaves the old one. Its folder has to exist.
bool writePrivateFile(const QString& path, const QByteArray& content);

} // namespace platform
