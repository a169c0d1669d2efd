#include "LQStorage.h"

#include "Storage/Module/UVFSCacheManager.h"

LQStorage::LQStorage(const QString& name, bool security)
    : cache(UVFSCacheManager::sharedManager().cacheForModule(name)), security(security) {}

LQStorage LQStorage::storageForName(const QString& name) {
    return {name, false};
}

LQStorage LQStorage::securityStorageForName(const QString& name) {
    return {name, true};
}

bool LQStorage::removeStorageForName(const QString& name) {
    return UVFSCacheManager::sharedManager().removeCacheForModule(name);
}

QVariant LQStorage::objectForKey(const QString& key) const {
    return cache ? cache->sqliteCache().objectForKey(key) : QVariant();
}

bool LQStorage::setObject(const QVariant& object, const QString& key) {
    return cache && cache->sqliteCache().setObject(object, key, security ? quint64(UVFSEncrypted) : 0);
}

QString LQStorage::name() const {
    return cache ? cache->moduleName() : QString();
}
