#include "Rekey.h"

#include "CipherVfs.h"
#include "PageCipher.h"

#include <sqlite3.h>

namespace {

using Connection = std::unique_ptr<sqlite3, decltype(&sqlite3_close)>;

int run(sqlite3* connection, const char* sql) {
    return sqlite3_exec(connection, sql, nullptr, nullptr, nullptr);
}

int copyDatabase(sqlite3* to, sqlite3* from) {
    sqlite3_backup* backup = sqlite3_backup_init(to, "main", from, "main");
    if (!backup)
        return sqlite3_errcode(to);
    const int step = sqlite3_backup_step(backup, -1);
    const int finish = sqlite3_backup_finish(backup);
    return finish != SQLITE_OK ? finish : step == SQLITE_DONE ? SQLITE_OK : step;
}

int rewrite(sqlite3* connection, PageCodec& keys, const std::shared_ptr<const PageKey>& key) {
    // No frames of the old key may be left in the log when new ones join it.
    if (const int code = run(connection, "PRAGMA wal_checkpoint(TRUNCATE)"))
        return code;
    sqlite3* opened = nullptr;
    const int opening = sqlite3_open(":memory:", &opened);
    const Connection memory(opened, sqlite3_close);
    if (opening != SQLITE_OK)
        return opening;
    if (const int code = copyDatabase(memory.get(), connection))
        return code;
    // A page that left the cache early would have to be read back under the old key.
    if (const int code = run(connection, "PRAGMA cache_spill=OFF"))
        return code;
    const PageCodec before = keys;
    keys.written = key;
    const int code = copyDatabase(connection, memory.get());
    if (code == SQLITE_OK)
        keys.setAll(key);
    else
        keys = before;
    run(connection, "PRAGMA cache_spill=ON");
    if (code == SQLITE_OK)
        run(connection, "PRAGMA wal_checkpoint(TRUNCATE)");
    return code;
}

} // namespace

int changePassword(sqlite3* connection, const QByteArray& password) {
    PageCodec* keys = CipherVfs::codec(connection);
    if (!keys || (password.isEmpty() && keys->isPlain()))
        return SQLITE_OK;
    const auto key = password.isEmpty() ? nullptr : std::make_shared<const PageKey>(password);
    // Read first: a log that is opened under an exclusive lock can't be shared again.
    int code = run(connection, "SELECT count(*) FROM sqlite_master; PRAGMA locking_mode=EXCLUSIVE;"
                               "BEGIN IMMEDIATE; COMMIT");
    if (code == SQLITE_OK)
        code = rewrite(connection, *keys, key);
    // The lock goes with the next write.
    run(connection, "PRAGMA locking_mode=NORMAL; BEGIN IMMEDIATE; COMMIT");
    return code;
}
