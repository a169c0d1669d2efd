#pragma once

#include "Storage/Files/UVFSStreamCache.h"
#include "UVFSCacheConfig.h"
#include "UVFSObjectCache.h"

// The caches of one module. Making it touches nothing on disk.
class UVFSCache {
public:
    explicit UVFSCache(const QString& module);

    const QString& moduleName() const { return module_; }
    UVFSMemoryCache& memCache() { return memory_; }
    UVFSObjectCache& sqliteCache() { return values_; }
    UVFSObjectCache& fileCache() { return files_; }
    UVFSObjectCache& levelFileCache() { return levelFiles_; }
    UVFSStreamCache& streamCache() { return streams_; }

    void setConfig(const UVFSCacheConfig& config);
    // What is too old goes; then each cache keeps its share of the size limit.
    void trim();
    // Removes single entries until all of them fit into the size limit together,
    // in the order of CleaningOrder.
    void clean();
    // After the module's folder went away.
    void forgetMemory();

private:
    UVFSCacheConfig config();

    const QString module_;
    UVFSMemoryCache memory_;
    UVFSObjectCache values_;
    UVFSObjectCache files_;
    UVFSObjectCache levelFiles_;
    UVFSStreamCache streams_;

    std::mutex mutex_;
    UVFSCacheConfig limits_;
};
