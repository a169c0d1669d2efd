#pragma once

#include "UlvoDBResultSet.h"

#include "Storage/Performance/UVFSLoggerProtocol.h"

#include <chrono>
#include <mutex>

// Tells a database's logger of every statement that failed, and what one in a
// hundred of the others took. From any thread.
class DBLogger {
public:
    void setLogger(std::weak_ptr<UVFSLoggerProtocol> logger);

    using Time = std::chrono::steady_clock::time_point;
    // `type` is "SQL" or the extension's. `asked` is when the statement was handed over,
    // `started` when its turn came.
    void report(bool isWrite, const QString& type, const std::optional<LQError>& error, Time asked,
                Time started);
    static void reportOpening(const std::weak_ptr<UVFSLoggerProtocol>& logger,
                              const std::optional<LQError>& error);

private:
    std::mutex mutex_;
    std::weak_ptr<UVFSLoggerProtocol> logger_;
};
