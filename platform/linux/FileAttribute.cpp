/*
 * Reads and writes extended attributes in the "user." namespace; callers pass names without that
 * prefix.
 */
#include "platform/FileAttribute.h"

#include <QFile>

#include <sys/xattr.h>

namespace platform {

std::optional<QByteArray> file_attribute::value(const QString& path, const QByteArray& name) {
    char buffer[256];
    // A value longer than the buffer makes getxattr fail, so it reads as absent.
    const ssize_t size = getxattr(QFile::encodeName(path), "user." + name, buffer, sizeof buffer);
    return size < 0 ? std::nullopt : std::optional(QByteArray(buffer, size));
}

bool file_attribute::setValue(const QString& path, const QByteArray& name, const QByteArray& value) {
    return setxattr(QFile::encodeName(path), "user." + name, value.constData(), size_t(value.size()), 0) == 0;
}

} // namespace platform
