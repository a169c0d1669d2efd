#pragma once

#include "Base/Core/LQError.h"

#include <optional>

// Unpacks an archive into a folder that holds nothing else. Entries that would
// lie elsewhere are left out; all are written as plain files and folders. After
// an error the folder may hold a part. `limit`: bytes of all files together; never
// more than half of what the disk has left.
std::optional<LQError> unzip(const QString& archive, const QString& folder, qint64 limit = 512 * 1024 * 1024);
