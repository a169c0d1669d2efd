#pragma once

#include "Storage/Database/UlvoDB.h"
#include "UVFSCacheUtility.h"

#include <mutex>

// The two databases of each module, opened on demand and kept open. The key of
// the encrypted one belongs to the module and to this machine. From any thread.
class UVFSDatabaseManager {
public:
    static UVFSDatabaseManager& sharedManager();

    // Creates the file, its folder and the stores' tables when they are missing.
    // Closed when that fails, and for a name without a folder.
    UlvoDB databaseForModule(const QString& module);
    UlvoDB encryptDatabaseForModule(const QString& module);
    // For reading: nothing is created or waited for. Closed when there is no file, or one
    // under another machine's key, which stays as it is.
    UlvoDB existingDatabaseForModule(const QString& module);
    UlvoDB existingEncryptDatabaseForModule(const QString& module);

    UlvoDB defaultDatabase() { return databaseForModule(UVFSCacheUtility::defaultModule); }
    UlvoDB defaultEncryptDatabase() { return encryptDatabaseForModule(UVFSCacheUtility::defaultModule); }

    // Of every module database that opens from now on.
    void setLogger(std::weak_ptr<UVFSLoggerProtocol> newLogger);

    // Deletes the module's folder. Who still holds a database writes to nowhere.
    // False when something is left.
    bool removeModule(const QString& module);

private:
    struct Database {
        UlvoDB db = {};
        bool hasTables = false; // once somebody wanted to write
    };
    enum Purpose { Reading, Writing };
    UlvoDB database(const QString& path, const QString& key, Purpose purpose);
    UlvoDB plainDatabase(const QString& module, Purpose purpose);
    UlvoDB encryptedDatabase(const QString& module, Purpose purpose);

    std::mutex mutex_;
    QHash<QString, Database> databases_; // by path
    std::weak_ptr<UVFSLoggerProtocol> logger_;
};
