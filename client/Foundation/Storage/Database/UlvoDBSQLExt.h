#pragma once

#include "UlvoDB.h"

#include <mutex>

// What an extension's text stands for.
struct UlvoDBSQLExt {
    QString sql;
    std::any extContext = {}; // comes back with the result
};

// Lets a database answer statements in a language of the caller's own:
// see UlvoDB::execQueryExt. From any thread.
class UlvoDBSQLExtProcessor {
public:
    virtual ~UlvoDBSQLExtProcessor() = default;
    virtual UlvoDBSQLExt getSQL(const QString& text) { return {text}; }
    // Answers what the caller gets, also after a failure.
    virtual std::any processResult(const UlvoDBExecResult& result) { return result; }
};

// One database's processors by type.
class DBProcessorManager {
public:
    int setSQLExtProcessor(std::shared_ptr<UlvoDBSQLExtProcessor> processor, const QString& type);
    // One that changes nothing for a type without any.
    std::shared_ptr<UlvoDBSQLExtProcessor> processorForType(const QString& type);

private:
    std::mutex mutex_;
    QHash<QString, std::shared_ptr<UlvoDBSQLExtProcessor>> processors_;
};
