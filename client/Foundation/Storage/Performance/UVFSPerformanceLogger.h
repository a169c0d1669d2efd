#pragma once

#include "Base/Core/LQError.h"
#include "UVFSLoggerProtocol.h"

#include <array>
#include <chrono>
#include <memory>

// Measures one read or write of a module's cache, from here to didRead() or
// didWrite(), and reports it to the application's logger. Without a logger it
// does next to nothing.
class UVFSPerformanceLogger {
public:
    enum Cache { SQLiteCache, FileCache, LevelFileCache };
    enum Cost {
        NameCost,
        IndexCost,
        VerifyCost,
        IOCost,
        EncryptCost,
        UpdateCost,
        ArchiveCost,
        MemoryCost,
        DiskCost
    };

    UVFSPerformanceLogger(Cache cache, const QString& module);
    ~UVFSPerformanceLogger();
    UVFSPerformanceLogger(const UVFSPerformanceLogger&) = delete;
    UVFSPerformanceLogger& operator=(const UVFSPerformanceLogger&) = delete;

    void didRead(bool hitMemory, qint64 dataSize = 0) { commit(true, hitMemory, dataSize); }
    void didWrite(qint64 dataSize) { commit(false, false, dataSize); }
    void didFail(bool isRead, const LQError& error) { commit(isRead, false, 0, &error); }

    // Lasts as long as one step of what this thread measures at the moment, if
    // anything. Steps may be parts of others.
    class Step {
    public:
        explicit Step(Cost cost);
        ~Step();
        Step(const Step&) = delete;
        Step& operator=(const Step&) = delete;

    private:
        const Cost cost_;
        std::chrono::steady_clock::time_point start_;
    };
    template <class Function>
    static auto timed(Cost cost, const Function& function) {
        const Step step(cost);
        return function();
    }

private:
    void commit(bool isRead, bool hitMemory, qint64 dataSize, const LQError* error = nullptr);

    static thread_local UVFSPerformanceLogger* current;

    const std::shared_ptr<UVFSLoggerProtocol> logger_;
    UVFSPerformanceLogger* const outer_;
    const Cache cache_;
    const QString module_;
    std::array<double, DiskCost + 1> milliseconds_{};
};
