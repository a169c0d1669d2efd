#pragma once

#include "QZVFile.h"

// Unpacks an archive into a folder that holds nothing else. Entries that would
// lie elsewhere are left out; all are written as plain files and folders. After
// an error the folder may hold a part. `limit`: bytes of all files together, and 4 KiB for
// each name in their paths, as empty ones need room, too; never more than half of what the
// disk has left.
std::optional<LQError> unzip(const QString& archive, const QString& folder,
                             qint64 limit = QZVPackageFile::maxSize);
