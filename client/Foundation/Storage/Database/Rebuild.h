#pragma once

#include <QByteArray>
#include <QString>

// Makes a new file of all that can still be read of a damaged database, which stays
// beside it as ".bad". Of a file that is no database, or has another key, nothing can.
// Who has the database open has to open it again. Answers a result code; after a
// failure the old file is still in its place.
[[nodiscard]] int rebuildDatabase(const QString& path, int version, const QByteArray& key);

// Puts the new file in its place if the program ended between the two. Comes before
// each first open of a database: what is stored in the old file is lost.
[[nodiscard]] int finishRebuild(const QString& path);

// Whether a result code tells of damage.
bool isDamage(int code);
