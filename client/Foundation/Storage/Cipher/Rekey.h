#pragma once

#include <QByteArray>

struct sqlite3;

// Writes every page of a connection's database anew, under another password or,
// with an empty one, without any; in one transaction, so that at every moment
// either the old or the new password opens the file. Returns the engine's result
// code; on failure the old password stays in force. 5 when the database is in
// use by another connection.
[[nodiscard]] int changePassword(sqlite3* connection, const QByteArray& password);
