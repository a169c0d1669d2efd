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

    DBConnection* writer() { return writing_.get(); }
    DBConnection* idleReader(); // null when all are busy and no other can be opened
    bool isHeldBy(std::thread::id reader) const;
    std::pair<size_t, size_t> connectionCounts() const; // open ones: the ordinary, and those beyond

    // What changes the connections for reading has to take them out before and to
    // put them back afterwards: others may ask the pool meanwhile, though not for a
    // connection.
    Connections takeReaders() { return std::exchange(readers_, {}); }
    void putBack(Connections taken) { readers_ = std::move(taken); }

    // After an ATTACH or DETACH that succeeded on the writer: repeats it for the others.
    // Connections opened later attach what the writer has.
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
    DBConnectionPool(QString path, int version, QByteArray key) : path_(path), version_(version), key_(key) {}

    std::unique_ptr<DBConnection> openReader(); // null when the database can't be shared

    int attachTo(CipherDatabase& database) const;

    QString path_;
    int version_;
    QByteArray key_;
    size_t ordinaryCount_ = 2;
    std::unique_ptr<DBConnection> writing_;
    Connections readers_;
    std::vector<QVariantList> attachments_; // path and name of each
};
