#pragma once

#include "CipherDatabase.h"

#include <thread>
#include <vector>

struct DBConnection {
    std::unique_ptr<CipherDatabase> database;
    bool isIdle = true;
    std::thread::id reader; // who holds a result set of this connection
};

// The connections to one database. The first is there from the start and does
// all writing; reads that run at the same time get further ones, up to three
// unless setConnectionCount() says otherwise. A
// database that can't be shared has only the first. Not locked: its scheduler sees
// to that.
class DBConnectionPool {
public:
    static std::unique_ptr<DBConnectionPool> open(const QString& path, int version, const QByteArray& key,
                                                  std::optional<LQError>& error);

    DBConnection* writer() { return connections.front().get(); }
    DBConnection* idleReader(); // null when all are busy and no other can be opened
    bool isHeldBy(std::thread::id reader) const;

    // An ATTACH or DETACH that succeeded on the writer, repeated for every
    // connection, those opened later included.
    void attachOthers(const QString& sql, const QVariantList& values);

    // While nothing runs:
    // Opens or closes connections until that many are there; answers how many are.
    size_t setConnectionCount(size_t count);
    // Gives the database another key, or none. Every later connection uses it.
    int changeKey(const QByteArray& newKey);
    int checkKey(const QByteArray& given) const; // 26 when it isn't the database's

private:
    DBConnectionPool(QString path, int version, QByteArray key) : path(path), version(version), key(key) {}

    bool addConnection();

    struct Attachment {
        QString sql;
        QVariantList values;
    };

    QString path;
    int version;
    QByteArray key;
    size_t ordinaryCount = 2;
    std::vector<std::unique_ptr<DBConnection>> connections;
    std::vector<Attachment> attachments;
};
