/*
 * Reports how openings, queries and updates went to a logger that it holds only weakly, so that
 * without a living one nothing happens. Failures are passed on every time; successes only feed two
 * timing points, and just one in 100 of them.
 */
#include "DBLogger.h"

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

const QString page = u"UlvoVfsDB"_s;
const QString waitingIncluded = u"UlvoVfsDBStat"_s;
const QString executionOnly = u"CipherDBStat"_s;

bool needLog() {
    constexpr unsigned sample = 100;
    // Shared by all threads and instances: calls 1 to 99 answer false, call 100 true.
    static std::atomic<unsigned> count = 0;
    return ++count % sample == 0;
}

} // namespace

void DBLogger::setLogger(std::weak_ptr<UVFSLoggerProtocol> newLogger) {
    const std::lock_guard lock(mutex_);
    logger_ = std::move(newLogger);
}

void DBLogger::reportOpening(const std::weak_ptr<UVFSLoggerProtocol>& logger,
                             const std::optional<LQError>& error) {
    const auto receiver = logger.lock();
    if (receiver && error)
        receiver->commitFailWithPage(page, u"Init"_s, QString::number(error->code), error->message, {});
    else if (receiver)
        receiver->commitSuccessWithPage(page, u"Init"_s, {});
}

void DBLogger::report(bool isWrite, const QString& type, const std::optional<LQError>& error, Time asked,
                      Time started) {
    // The mutex is released before the logger is called, so the logger may itself call
    // setLogger(). The shared pointer keeps it alive until the report is done.
    const auto receiver = [&] {
        const std::lock_guard lock(mutex_);
        return logger_.lock();
    }();
    if (!receiver)
        return;
    const QString operation = isWrite ? u"Update"_s : u"Query"_s;
    if (error) {
        const bool isExtension = type != "SQL"_L1;
        receiver->commitFailWithPage(page, (isExtension ? "SQLExt"_L1 : "SQL"_L1) + operation,
                                     QString::number(error->code), error->message,
                                     isExtension ? type : QString());
        return;
    }
    static std::once_flag registered;
    // Comes before the sampling, so that both points are registered when the first value is
    // committed.
    std::call_once(registered, [&] {
        for (const QString& point : {waitingIncluded, executionOnly})
            receiver->registerWithModule(page, point, {u"SQLCost"_s}, {u"Type"_s, u"Operation"_s});
    });
    if (!needLog())
        return;
    const Time now = std::chrono::steady_clock::now();
    // If a call is asked for at 0 ms, started at 30 and reported at 50, the points get 20 and 50.
    for (const auto& [point, start] : {std::pair(executionOnly, started), std::pair(waitingIncluded, asked)})
        receiver->commitWithModule(
            page, point, {{u"Type"_s, type}, {u"Operation"_s, operation}},
            {{u"SQLCost"_s, std::chrono::duration<double, std::milli>(now - start).count()}});
}
