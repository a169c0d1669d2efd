#include "LQConfigService.h"

#include "Storage/Module/UVFSCacheManager.h"

#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

UVFSObjectCache& storage() {
    static const auto cache = UVFSCacheManager::sharedManager().cacheForModule(u"config"_s);
    return cache->sqliteCache();
}

} // namespace

QVariant LQConfigService::configForKey(const QString& key) {
    return storage().objectForKey(key);
}

void LQConfigService::setConfig(const QVariant& object, const QString& key, bool shouldNotify) {
    if (key.isEmpty())
        return;
    storage().setObject(object, key, UVFSNeverCleaned);
    if (!shouldNotify)
        return;
    const auto notify = [name = notificationName(key)] {
        platform::NotificationCenter::defaultCenter().post(name);
    };
    if (platform::isMainThread())
        notify();
    else
        platform::runOnMainThread(notify);
}

QString LQConfigService::notificationName(const QString& key) {
    return "LQConfigService."_L1 + key;
}
