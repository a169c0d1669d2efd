#pragma once

#include "UVFSEntity.h"

// Copies the tables of another SQLite file into the entities of the same names:
// their keys and the columns that the entities know. Each table goes over in one
// transaction; after each, `progress` hears how much is done, from 0 to 1. A file
// that isn't there is no failure. False when some table could not be stored; the
// others are.
namespace UVFSMigrator {

[[nodiscard]] bool
migrateFromDatabaseFile(const QString& path, const QList<const UVFSEntity*>& entities,
                        const std::function<void(bool finished, double progress)>& progress);

} // namespace UVFSMigrator
