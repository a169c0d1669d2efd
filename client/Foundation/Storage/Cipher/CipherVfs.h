#pragma once

struct PageCodec;
struct sqlite3;

// The layer between the engine and the disk under which databases can have a
// key. It stands on the engine's default layer and never becomes the default.
namespace CipherVfs {

// The name to open databases with.
const char* name();

// The keys of a connection's main database, to be set right after the open and
// before the first statement; none for a database in memory. They live as long
// as the connection.
PageCodec* codec(sqlite3* connection);

} // namespace CipherVfs
