#include "LQStorage.h"

#include "Storage/Module/UVFSCacheManager.h"

LQStorage::LQStorage(const QString& name, bool security)
    : cache_(UVFSCacheManager::sharedManager().cacheForModule(name)), security_(security) {}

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
    return cache_ ? cache_->sqliteCache().objectForKey(key) : QVariant();
}

bool LQStorage::setObject(const QVariant& object, const QString& key) {
    return cache_ && cache_->sqliteCache().setObject(object, key, options());
}

bool LQStorage::setObjects(const QVariantMap& objects) {
    return cache_ && cache_->sqliteCache().setObjects(objects, options());
}

quint64 LQStorage::options() const {
    return security_ ? quint64(UVFSEncrypted) : 0;
}

QString LQStorage::name() const {
    return cache_ ? cache_->moduleName() : QString();
}
