#include "LQConfigService.h"

#include "Storage/Module/UVFSCacheManager.h"

#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

// Values on their way to the disk. Whoever sets one doesn't wait for it, and of those
// that a moving slider sets only some are written.
class Writer {
public:
    static Writer& shared() {
        static Writer writer;
        return writer;
    }

    QVariant value(const QString& key) {
        {
            const std::lock_guard lock(mutex_);
            if (const auto change = changes_.constFind(key); change != changes_.constEnd())
                return change->value;
        }
        return cache_->sqliteCache().objectForKey(key);
    }

    void set(const QString& key, const QVariant& value) {
        const std::lock_guard lock(mutex_);
        const bool isQueued = changes_.contains(key);
        changes_[key] = {value, ++lastChange_};
        if (!isQueued)
            queue_.async([this, key] { write(key); });
    }

    UVFSObjectCache& storage() {
        const auto isWriting = [this] {
            const std::lock_guard lock(mutex_);
            return !changes_.isEmpty();
        };
        while (isWriting()) // a value that changed meanwhile is written behind the others
            queue_.sync([] {});
        return cache_->sqliteCache();
    }

private:
    struct Change {
        QVariant value;
        quint64 number;
    };

    void write(const QString& key) {
        const auto change = [&] {
            const std::lock_guard lock(mutex_);
            return changes_.value(key);
        }();
        cache_->sqliteCache().setObject(change.value, key, UVFSNeverCleaned);
        const std::lock_guard lock(mutex_);
        if (changes_.value(key).number == change.number)
            changes_.remove(key);
        else
            queue_.async([this, key] { write(key); });
    }

    const std::shared_ptr<UVFSCache> cache_ = UVFSCacheManager::sharedManager().cacheForModule(u"config"_s);
    std::mutex mutex_;
    QHash<QString, Change> changes_;
    quint64 lastChange_ = 0;
    platform::SerialQueue queue_{u"com.pelora.config"_s}; // last: its end waits for the writes
};

} // namespace

QVariant LQConfigService::configForKey(const QString& key) {
    return Writer::shared().value(key);
}

void LQConfigService::setConfig(const QVariant& object, const QString& key, bool shouldNotify) {
    if (key.isEmpty())
        return;
    Writer::shared().set(key, object);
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

UVFSObjectCache& LQConfigService::storage() {
    return Writer::shared().storage();
}

QString LQConfigService::notificationName(const QString& key) {
    return "LQConfigService."_L1 + key;
}
