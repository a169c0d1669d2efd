#pragma once

#include "UVFSObjectCache.h"

// The caches of one module. Making it touches nothing on disk.
class UVFSCache {
public:
    explicit UVFSCache(const QString& module);

    const QString& moduleName() const { return module; }
    UVFSMemoryCache& memCache() { return memory; }
    UVFSObjectCache& sqliteCache() { return values; }

    // After the module's folder went away.
    void forgetMemory();

private:
    const QString module;
    UVFSMemoryCache memory;
    UVFSObjectCache values;
};
