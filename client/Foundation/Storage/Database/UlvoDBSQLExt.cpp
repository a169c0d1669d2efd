#include "UlvoDBSQLExt.h"

#include "DBOperationScheduler.h"

using namespace Qt::StringLiterals;

int DBProcessorManager::setSQLExtProcessor(std::shared_ptr<UlvoDBSQLExtProcessor> processor,
                                           const QString& type) {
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

std::any UlvoDB::execExt(const QString& type, const QString& text, bool isUpdate) {
    if (!scheduler_)
        return UlvoDBExecResult{.error = databaseError(DatabaseClosed)};
    if (scheduler_->isInTransaction())
        return UlvoDBExecResult{.error = databaseError(DatabaseNotSupported)};
    const auto processor = processors_->processorForType(type);
    UlvoDBSQLExt ext = processor->getSQL(text);
    UlvoDBExecResult result = isUpdate ? execUpdate(ext.sql) : execQuery(ext.sql);
    result.extContext = std::move(ext.extContext);
    return processor->processResult(result);
}

void UlvoDB::execExt(const QString& type, const QString& text, bool isUpdate, ExtCallback callback) {
    if (!scheduler_ || scheduler_->isInTransaction()) {
        const int code = scheduler_ ? DatabaseNotSupported : DatabaseClosed;
        if (callback)
            platform::runInBackground([=] { callback(UlvoDBExecResult{.error = databaseError(code)}); });
        return;
    }
    const auto processor = processors_->processorForType(type);
    const UlvoDBSQLExt ext = processor->getSQL(text);
    const auto deliver = [=](UlvoDBExecResult result) {
        result.extContext = ext.extContext;
        const std::any answer = processor->processResult(result);
        if (callback)
            callback(answer);
    };
    if (isUpdate)
        execUpdate(ext.sql, {}, deliver);
    else
        execQuery(ext.sql, {}, deliver);
}
