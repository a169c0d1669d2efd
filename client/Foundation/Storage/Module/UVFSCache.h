#pragma once

#include "Storage/Files/UVFSStreamCache.h"
#include "UVFSCacheConfig.h"
#include "UVFSObjectCache.h"

// The caches of one module. Making it touches nothing on disk.
class UVFSCache {
public:
    explicit UVFSCache(const QString& module);

    const QString& moduleName() const { return module; }
    UVFSMemoryCache& memCache() { return memory; }
    UVFSObjectCache& sqliteCache() { return values; }
    UVFSObjectCache& fileCache() { return files; }
    UVFSObjectCache& levelFileCache() { return levelFiles; }
    UVFSStreamCache& streamCache() { return streams; }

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

    const QString module;
    UVFSMemoryCache memory;
    UVFSObjectCache values;
    UVFSObjectCache files;
    UVFSObjectCache levelFiles;
    UVFSStreamCache streams;

    std::mutex mutex;
    UVFSCacheConfig limits;
};
