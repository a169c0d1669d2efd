/*
 * Pairs a module's plain memory cache with its store-backed one and empties the memory of both
 * together.
 */
#include "UVFSCache.h"

#include "UVFSSQLiteStore.h"

using namespace Qt::StringLiterals;

UVFSCache::UVFSCache(const QString& module)
    : module(module), values(u"数据库缓存"_s, std::make_unique<UVFSSQLiteStore>(module)) {}

void UVFSCache::forgetMemory() {
    memory.removeAllObjects();
    values.forgetMemory();
}
