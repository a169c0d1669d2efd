/*
 * Turns a result code, SQLite's or the layer's own negative one, into an LQError with a readable
 * message. databaseError() asks messageFor(), which tries its switch first and then
 * engineMessages, and adds the reason if there is one.
 */
#include "DatabaseError.h"

#include <sqlite3.h>

#include <array>

using namespace Qt::StringLiterals;

namespace {

// The position is the result code, from SQLITE_OK at 0 to SQLITE_WARNING at 28, so no entry may be
// moved or left out.
constexpr std::array engineMessages = {
    "Successful",
    "SQL error or missing database",
    "Internal logic error in SQLite",
    "Access permission denied",
    "Callback routine requested an abort",
    "The database file is locked",
    "A table in the database is locked",
    "A malloc() failed",
    "Attempt to write a readonly database",
    "Operation terminated by sqlite3_interrupt()",
    "Some kind of disk I/O error occurred",
    "The database disk image is malformed",
    "Unknown opcode in sqlite3_file_control()",
    "Insertion failed because database is full",
    "Unable to open the database file",
    "Database lock protocol error",
    "Database is empty",
    "The database schema changed",
    "String or BLOB exceeds size limit",
    "Abort due to constraint violation",
    "Data type mismatch",
    "Library used incorrectly",
    "Uses OS features not supported on host",
    "Authorization denied",
    "Auxiliary database format error",
    "2nd parameter to sqlite3_bind out of range",
    "File is encrypted or is not a database",
    "Notifications from sqlite3_log()",
    "Warnings from sqlite3_log()",
};

// Also for codes that nothing here gives.
const char* messageFor(int code) {
    switch (code) {
    case DatabaseArgumentError:
        return "Input argument error";
    case -3:
        return "Handle is NULL";
    case -4:
        return "SQLITE_HAS_CODEC undefined";
    case -5:
        return "Data base is already open";
    case DatabaseTransactionInProgress:
        return "A transaction is in progress";
    case -7:
        return "JVM error";
    case DatabaseVersionTooLow:
        return "The UlvoVfsDB new version is lower than the old version";
    case DatabaseClosed:
        return "The db is closed, please open first";
    case DatabaseNotSupported:
        return "The operation is not supported";
    // This and SQLITE_DONE are 100 and 101, too far from the other codes for the table.
    case SQLITE_ROW:
        return "sqlite3_step() has another row ready";
    case SQLITE_DONE:
        return "sqlite3_step() has finished executing";
    }
    // SQLite's extended codes lie beyond the table: SQLITE_CONSTRAINT_UNIQUE, 2067, gives
    // "Undefined error", as does a negative code without a case, such as -1.
    return code >= 0 && size_t(code) < engineMessages.size() ? engineMessages[code] : "Undefined error";
}

} // namespace

// An empty reason adds no entry to the details, so whoever reads them has to allow for its
// absence.
LQError databaseError(int code, const QString& reason) {
    LQError error{u"ulvovfs"_s, code, QString::fromLatin1(messageFor(code)), {}};
    if (!reason.isEmpty())
        error.details.insert(u"reason"_s, reason);
    return error;
}
