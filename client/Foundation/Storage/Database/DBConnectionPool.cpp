/*
 * Manages one connection that writes and the further ones that only read, all on the same path
 * with the same version and key. idleReader() opens readers on demand; the key, the ordinary count
 * and the attachments are remembered so that a late one matches the rest. Operations that alter
 * the readers work on the vector from takeReaders(). Since putBack() overwrites readers_, no
 * reader may be opened in between.
 */
#include "DBConnectionPool.h"

#include "Rebuild.h"
#include "UlvoDBResultSet.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {
// What a burst of reads may open beyond the ordinary ones.
constexpr size_t extraConnections = 2;
} // namespace

std::unique_ptr<DBConnectionPool> DBConnectionPool::open(const QString& path, int version,
                                                         const QByteArray& key,
                                                         std::optional<LQError>& error) {
    if (const int code = finishRebuild(path)) {
        error = databaseError(code);
        return nullptr;
    }
    auto database = CipherDatabase::open(path, version, key, error);
    if (!database)
        return nullptr;
    std::unique_ptr<DBConnectionPool> pool(new DBConnectionPool(path, version, key));
    pool->writing_ = std::make_unique<DBConnection>(std::move(database));
    return pool;
}

DBConnection* DBConnectionPool::idleReader() {
    // The writer comes first, so that a lone read opens nothing. The connection isn't marked here:
    // until the caller clears isIdle, the next call returns the same one.
    if (writing_->isIdle)
        return writing_.get();
    for (const auto& connection : readers_)
        if (connection->isIdle)
            return connection.get();
    // The 1 is the writer. With an ordinary count of 2 the limit is 2 + 2 = 4, so a third reader
    // may still be opened, but no fourth.
    if (readers_.size() + 1 >= ordinaryCount_ + extraConnections)
        return nullptr;
    auto connection = openReader();
    return connection ? readers_.emplace_back(std::move(connection)).get() : nullptr;
}

std::unique_ptr<DBConnection> DBConnectionPool::openReader() {
    if (!writing_->database->isShared())
        return nullptr;
    std::optional<LQError> error;
    auto database = CipherDatabase::open(path_, version_, key_, error);
    if (!database || attachTo(*database) != 0)
        return nullptr;
    return std::make_unique<DBConnection>(std::move(database));
}

size_t DBConnectionPool::setConnectionCount(Connections& taken, size_t count) {
    ordinaryCount_ = std::max<size_t>(count, 1);
    // Dropping a connection closes it, and ~CipherDatabase() asserts that this succeeds, so no
    // statement of it may still be on loan.
    if (taken.size() + 1 > ordinaryCount_)
        taken.resize(ordinaryCount_ - 1);
    while (taken.size() + 1 < ordinaryCount_) {
        auto connection = openReader();
        if (!connection)
            break;
        taken.push_back(std::move(connection));
    }
    return taken.size() + 1;
}

int DBConnectionPool::changeKey(Connections& taken, const QByteArray& newKey) {
    taken.clear(); // the engine changes the key only for a database's single user
    const int code = writing_->database->reKey(newKey);
    // After a failure the old key stays in force, and readers opened later need it.
    if (code == 0)
        key_ = newKey;
    return code;
}

int DBConnectionPool::rebuild(Connections& taken) {
    // A check that fails to run gives a null string, which counts as damage too.
    if (writing_->database->pragma(u"integrity_check(1)"_s) == "ok"_L1)
        return 0;
    taken.clear();
    if (const int code = rebuildDatabase(path_, version_, key_))
        return code;
    std::optional<LQError> error;
    auto database = CipherDatabase::open(path_, version_, key_, error);
    if (!database)
        return int(error->code);
    if (const int code = attachTo(*database))
        return code;
    // Only the database inside is exchanged, so pointers from writer() stay valid. Until here a
    // failure leaves the writer with its old connection.
    writing_->database = std::move(database);
    return 0;
}

int DBConnectionPool::checkKey(const QByteArray& given) const {
    constexpr int notADatabase = 26;
    if (given.isEmpty())
        return 0;
    // Where a key is set, setKey() merely compares and answers 0 or 26. On a plain database it
    // would adopt the given key, hence the test before it.
    return key_.isEmpty() ? notADatabase : writing_->database->setKey(given);
}

bool DBConnectionPool::isHeldBy(std::thread::id reader) const {
    return writing_->reader == reader || std::ranges::any_of(readers_, [&](const auto& connection) {
               return connection->reader == reader;
           });
}

std::pair<size_t, size_t> DBConnectionPool::connectionCounts() const {
    const size_t open = readers_.size() + 1;
    // Four open with an ordinary count of 2 give {2, 2}; the writer alone gives {1, 0}.
    const size_t ordinary = std::min(open, ordinaryCount_);
    return {ordinary, open - ordinary};
}

int DBConnectionPool::attachTo(CipherDatabase& database) const {
    for (const QVariantList& attachment : attachments_)
        if (const int code = database.update(u"ATTACH ? AS ?"_s, attachment))
            return code;
    return 0;
}

void DBConnectionPool::attachOthers(Connections& taken, const QString& sql, const QVariantList& values) {
    attachments_.clear();
    CipherStatement attached;
    const auto list = u"SELECT file, name FROM pragma_database_list WHERE name NOT IN ('main', 'temp')"_s;
    if (writing_->database->prepare(list, attached) == 0)
        for (UlvoDBResultSet rows(std::move(attached), {}); rows.next();) {
            const QString file = rows.stringForColumnIndex(0);
            // In the order of the parameters in attachTo(): file, then name. A database without a
            // file has an empty path here, and each connection that attaches ":memory:" gets one
            // of its own.
            attachments_.push_back({file.isEmpty() ? u":memory:"_s : file, rows.stringForColumnIndex(1)});
        }
    // A connection that can't follow goes; the next one repeats everything.
    std::erase_if(taken,
                  [&](const auto& connection) { return connection->database->update(sql, values) != 0; });
}
