#include "DBLogger.h"

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

const QString page = u"UlvoVfsDB"_s;
const QString waitingIncluded = u"UlvoVfsDBStat"_s;
const QString executionOnly = u"CipherDBStat"_s;

bool needLog() {
    constexpr unsigned sample = 100;
    static std::atomic<unsigned> count = 0;
    return ++count % sample == 0;
}

} // namespace

void DBLogger::setLogger(std::weak_ptr<UVFSLoggerProtocol> newLogger) {
    const std::lock_guard lock(mutex_);
    logger_ = std::move(newLogger);
}

void DBLogger::report(bool isWrite, const std::optional<LQError>& error, Time asked, Time started) {
    const auto receiver = [&] {
        const std::lock_guard lock(mutex_);
        return logger_.lock();
    }();
    if (!receiver)
        return;
    const QString operation = isWrite ? u"Update"_s : u"Query"_s;
    if (error) {
        receiver->commitFailWithPage(page, "SQL"_L1 + operation, QString::number(error->code), error->message,
                                     {});
        return;
    }
    static std::once_flag registered;
    std::call_once(registered, [&] {
        for (const QString& point : {waitingIncluded, executionOnly})
            receiver->registerWithModule(page, point, {u"SQLCost"_s}, {u"Type"_s, u"Operation"_s});
    });
    if (!needLog())
        return;
    const Time now = std::chrono::steady_clock::now();
    for (const auto& [point, start] : {std::pair(executionOnly, started), std::pair(waitingIncluded, asked)})
        receiver->commitWithModule(
            page, point, {{u"Type"_s, u"SQL"_s}, {u"Operation"_s, operation}},
            {{u"SQLCost"_s, std::chrono::duration<double, std::milli>(now - start).count()}});
}
