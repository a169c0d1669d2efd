#include "DBConnectionPool.h"

#include <algorithm>

namespace {
// What a burst of reads may open beyond the ordinary ones.
constexpr size_t extraConnections = 2;
} // namespace

std::unique_ptr<DBConnectionPool> DBConnectionPool::open(const QString& path, int version,
                                                         const QByteArray& key,
                                                         std::optional<LQError>& error) {
    auto database = CipherDatabase::open(path, version, key, error);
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
    if (connections.size() >= ordinaryCount + extraConnections || !addConnection())
        return nullptr;
    return connections.back().get();
}

bool DBConnectionPool::addConnection() {
    if (!writer()->database->isShared())
        return false;
    std::optional<LQError> error;
    auto database = CipherDatabase::open(path, version, key, error);
    if (!database)
        return false;
    for (const Attachment& attachment : attachments)
        if (database->update(attachment.sql, attachment.values) != 0)
            return false;
    connections.push_back(std::make_unique<DBConnection>(std::move(database)));
    return true;
}

size_t DBConnectionPool::setConnectionCount(size_t count) {
    ordinaryCount = std::max<size_t>(count, 1);
    if (connections.size() > ordinaryCount)
        connections.resize(ordinaryCount);
    while (connections.size() < ordinaryCount && addConnection())
        ;
    return connections.size();
}

int DBConnectionPool::changeKey(const QByteArray& newKey) {
    connections.resize(1); // the engine changes the key only for a database's single user
    const int code = writer()->database->reKey(newKey);
    if (code == 0)
        key = newKey;
    return code;
}

int DBConnectionPool::checkKey(const QByteArray& given) const {
    constexpr int notADatabase = 26;
    if (given.isEmpty())
        return 0;
    return key.isEmpty() ? notADatabase : connections.front()->database->setKey(given);
}

bool DBConnectionPool::isHeldBy(std::thread::id reader) const {
    return std::ranges::any_of(connections,
                               [&](const auto& connection) { return connection->reader == reader; });
}

void DBConnectionPool::attachOthers(const QString& sql, const QVariantList& values) {
    attachments.push_back({sql, values});
    // A connection that can't follow goes; the next one repeats everything.
    std::erase_if(connections, [&](const auto& connection) {
        return connection.get() != writer() && connection->database->update(sql, values) != 0;
    });
}
