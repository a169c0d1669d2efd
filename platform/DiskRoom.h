#pragma once

#include <QString>

// For files that have to change on a full disk, too; as far as the disk can help.
namespace platform::disk_room {

// Creates the file, unless it is there, so that its changes take no new room. Does nothing where the
// system can't have that.
void create(const QString& path);

// Has the file's first bytes take their room now. Its size stays as it is.
void keep(const QString& path, qint64 size);

// Whether the folder's disk is nearly full, and wants new room for each change of mapped memory.
bool mayRefuseChanges(const QString& folder);

} // namespace platform::disk_room
