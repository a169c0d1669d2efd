/*
 * Keeps the processors of a database by type, under a mutex, so that threads may register and look
 * up at the same time. A lookup shares ownership: a processor that is replaced or removed
 * meanwhile lives on until its user lets go of it.
 */
#include "UlvoDBSQLExt.h"

using namespace Qt::StringLiterals;

int DBProcessorManager::setSQLExtProcessor(std::shared_ptr<UlvoDBSQLExtProcessor> processor,
                                           const QString& type) {
    // "sql" is refused in any case, though the map itself tells "a" from "A".
    if (type.isEmpty() || type.compare("SQL"_L1, Qt::CaseInsensitive) == 0)
        return DatabaseArgumentError;
    const std::lock_guard lock(mutex_);
    if (processor)
        processors_.insert(type, std::move(processor));
    else
        processors_.remove(type);
    return 0;
}

std::shared_ptr<UlvoDBSQLExtProcessor> DBProcessorManager::processorForType(const QString& type) {
    const std::lock_guard lock(mutex_);
    const auto processor = processors_.value(type);
    return processor ? processor : std::make_shared<UlvoDBSQLExtProcessor>();
}

int UlvoDB::setSQLExtProcessor(std::shared_ptr<UlvoDBSQLExtProcessor> processor, const QString& type) {
    return processors_ ? processors_->setSQLExtProcessor(std::move(processor), type) : DatabaseClosed;
}
