#pragma once

#include <QString>

// For files that have to change on a full disk, too; as far as the disk can help.
namespace platform::disk_room {

// Creates the file, unless it is there, so that its changes take no new room.
void create(const QString& path);

// Has the file's first bytes take their room now. Its size stays as it is.
void keep(const QString& path, qint64 size);

} // namespace platform::disk_room
