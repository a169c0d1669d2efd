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
    using Connections = std::vector<std::unique_ptr<DBConnection>>;

    static std::unique_ptr<DBConnectionPool> open(const QString& path, int version, const QByteArray& key,
                                                  std::optional<LQError>& error);

    DBConnection* writer() { return writing.get(); }
    DBConnection* idleReader(); // null when all are busy and no other can be opened
    bool isHeldBy(std::thread::id reader) const;

    // What changes the connections for reading has to take them out before and to
    // put them back afterwards: others may ask the pool meanwhile, though not for a
    // connection.
    Connections takeReaders() { return std::exchange(readers, {}); }
    void putBack(Connections taken) { readers = std::move(taken); }

    // An ATTACH or DETACH that succeeded on the writer, repeated for every
    // connection, those opened later included.
    void attachOthers(Connections& taken, const QString& sql, const QVariantList& values);
    // Opens or closes connections until that many are there, with the writer; answers
    // how many are.
    size_t setConnectionCount(Connections& taken, size_t count);
    // Gives the database another key, or none. Every later connection uses it.
    int changeKey(Connections& taken, const QByteArray& newKey);
    // Replaces a damaged file; see rebuildDatabase(). A sound one stays: another caller
    // may have been faster.
    int rebuild(Connections& taken);
    int checkKey(const QByteArray& given) const; // 26 when it isn't the database's

private:
    DBConnectionPool(QString path, int version, QByteArray key) : path(path), version(version), key(key) {}

    std::unique_ptr<DBConnection> openReader(); // null when the database can't be shared

    struct Attachment {
        QString sql;
        QVariantList values;
    };

    QString path;
    int version;
    QByteArray key;
    size_t ordinaryCount = 2;
    std::unique_ptr<DBConnection> writing;
    Connections readers;
    std::vector<Attachment> attachments;
};
