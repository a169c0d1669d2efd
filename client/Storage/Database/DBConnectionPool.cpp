/*
 * Keeps up to four connections to one enciphered database, opened as they are needed. The first
 * comes from open() and is the one that may upgrade the schema. idleReader() hands out a free
 * connection or adds one, and attachOthers() keeps the additional ones in step by recording each
 * statement for replay.
 */
#include "DBConnectionPool.h"

#include <algorithm>

namespace {
constexpr size_t maxConnections = 4;
}

std::unique_ptr<DBConnectionPool> DBConnectionPool::open(const QString& path, int version, const QString& key,
                                                         const CipherDatabase::Upgrade& upgrade,
                                                         std::optional<LQError>& error) {
    auto database = CipherDatabase::open(path, version, key, upgrade, error);
    if (!database)
        return nullptr;
    std::unique_ptr<DBConnectionPool> pool(new DBConnectionPool(path, version, key));
    pool->connections.push_back(std::make_unique<DBConnection>(std::move(database)));
    return pool;
}

DBConnection* DBConnectionPool::idleReader() {
    for (const auto& connection : connections)
        if (connection->isIdle)
            return connection.get();
    // Null tells the caller that no connection is free now and none can be added.
    if (connections.size() == maxConnections || !writer()->database->isShared())
        return nullptr;
    std::optional<LQError> error;
    // Opened with an empty upgrade, as open() has already dealt with the version.
    auto database = CipherDatabase::open(path, version, key, {}, error);
    if (!database)
        return nullptr;
    // Replayed in their original order. A connection that misses one is given up, so readers never
    // see a partial set.
    for (const Attachment& attachment : attachments)
        if (database->update(attachment.sql, attachment.values) != 0)
            return nullptr;
    connections.push_back(std::make_unique<DBConnection>(std::move(database)));
    return connections.back().get();
}

bool DBConnectionPool::isHeldBy(std::thread::id reader) const {
    return std::ranges::any_of(connections,
                               [&](const auto& connection) { return connection->reader == reader; });
}

void DBConnectionPool::attachOthers(const QString& sql, const QVariantList& values) {
    attachments.push_back({sql, values});
    // A connection that can't follow goes; the next one repeats everything.
    std::erase_if(connections, [&](const auto& connection) {
        // The writer is passed over: the statement isn't run on it here, and it is never removed.
        return connection.get() != writer() && connection->database->update(sql, values) != 0;
    });
}
