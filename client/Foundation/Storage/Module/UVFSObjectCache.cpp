/*
 * Puts a memory front before a store: unless told to skip it, reads try the front and then the
 * disk, and writes change both. The calls that wait do the work; those with a block run the same
 * ones later through runLater() on one serial queue. mutex_ isn't recursive, so write() expects it
 * held and the public calls take it once. Trimming works on the store entry by entry; only
 * trimToCount() may cut the front as well.
 */
#include "UVFSObjectCache.h"

#include "platform/Archive.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

using Performance = UVFSPerformanceLogger;

template <class Step>
auto timed(Performance::Cost cost, const Step& step) {
    return Performance::timed(cost, step);
}

// With the first part's length in front, no two pairs join to the same text.
QString memoryKey(const UVFSKey& key) {
    // The pair a and b-c becomes 1-a-b-c, while a-b and c becomes 3-a-b-c. A null second part
    // means a key without one, which is used as it is; an empty one still makes a pair.
    return key.extendKey.isNull() ? key.key
                                  : QString::number(key.key.size()) + u'-' + key.key + u'-' + key.extendKey;
}

QString titleOf(UVFSObjectCache::Kind kind) {
    return kind == UVFSPerformanceLogger::SQLiteCache ? u"数据库缓存"_s : u"文件缓存"_s;
}

// How many of the oldest entries a trim looks at in one go.
constexpr int trimBatch = 16;

} // namespace

UVFSObjectCache::UVFSObjectCache(Kind kind, std::unique_ptr<UVFSStore> store)
    : kind_(kind), store_(std::move(store)), queue_(u"com.tessaly.uvfs"_s) {}

void UVFSObjectCache::log(const QString& message) const {
    qWarning().noquote() << "UlvoVfsSDK -" << message;
}

bool UVFSObjectCache::containsObjectForKey(const UVFSKey& key) {
    return !key.key.isEmpty() &&
           (memory_.containsObjectForKey(memoryKey(key)) || store_->containsDataForKey(key));
}

QVariant UVFSObjectCache::objectForKey(const UVFSKey& key, bool skipMemory) {
    if (key.key.isEmpty())
        return {};
    const QString front = memoryKey(key);
    UVFSPerformanceLogger performance(kind_, store_->moduleName());
    if (!skipMemory) {
        const auto object = timed(Performance::MemoryCost, [&] { return memory_.objectForKey(front); });
        if (object.isValid()) {
            performance.didRead(true);
            return object;
        }
    }

    // Taken only after a miss in the front, so hits don't wait for the disk. From here on no write
    // can come between reading the stored value and putting it into the front, which would bring
    // an old value back.
    const std::lock_guard lock(mutex_);
    std::optional<LQError> error;
    const auto data = timed(Performance::DiskCost, [&] { return store_->dataForKey(key, error); });
    if (error)
        log(error->message);
    if (!data)
        return {};
    const QVariant object = timed(Performance::ArchiveCost,
                                  [&] { return platform::archive::decode(*data).value_or(QVariant()); });
    // A value that couldn't be decoded is invalid here and so takes the key out of the front.
    if (!skipMemory)
        memory_.setObject(object, front);
    if (object.isValid())
        performance.didRead(false, data->size());
    else
        log(titleOf(kind_) + u"反序列化失败"_s);
    return object;
}

bool UVFSObjectCache::setObject(const QVariant& object, const UVFSKey& key, quint64 options) {
    const std::lock_guard lock(mutex_);
    return write(object, key, options);
}

bool UVFSObjectCache::setObjects(const QVariantMap& objects, quint64 options) {
    const std::lock_guard lock(mutex_);
    return store_->together(options, [&] {
        return std::ranges::all_of(objects.asKeyValueRange(), [&](const auto& entry) {
            return write(entry.second, entry.first, options);
        });
    });
}

bool UVFSObjectCache::write(const QVariant& object, const UVFSKey& key, quint64 options) {
    if (key.key.isEmpty())
        return false;
    if (!object.isValid()) {
        memory_.removeObjectForKey(memoryKey(key));
        return reportRemoval(store_->removeDataForKey(key));
    }
    UVFSPerformanceLogger performance(kind_, store_->moduleName());
    if (!(options & UVFSSkipMemory))
        timed(Performance::MemoryCost, [&] { memory_.setObject(object, memoryKey(key)); });
    const QByteArray data =
        timed(Performance::ArchiveCost, [&] { return platform::archive::encode(object); });
    // The bytes are decoded again before they are stored, so a value that couldn't be read back
    // doesn't replace what is on disk.
    if (!platform::archive::decode(data).value_or(QVariant()).isValid()) {
        log(titleOf(kind_) + u"序列化失败"_s);
        return false;
    }
    if (const auto error =
            timed(Performance::DiskCost, [&] { return store_->setData(data, key, options); })) {
        log(error->message);
        return false;
    }
    performance.didWrite(data.size());
    return true;
}

bool UVFSObjectCache::reportRemoval(bool isRemoved) const {
    if (!isRemoved)
        log(titleOf(kind_) + u"删除失败"_s);
    return isRemoved;
}

bool UVFSObjectCache::removeObjectForKey(const UVFSKey& key) {
    return setObject({}, key, 0);
}

bool UVFSObjectCache::removeAllObjects() {
    const std::lock_guard lock(mutex_);
    // Both are emptied under one lock, so no read can refill the front from entries about to be
    // deleted.
    memory_.removeAllObjects();
    return reportRemoval(store_->removeAllData());
}

void UVFSObjectCache::forgetMemory() {
    const std::lock_guard lock(mutex_);
    memory_.removeAllObjects();
}

bool UVFSObjectCache::clean(const UVFSKey& key) {
    const std::lock_guard lock(mutex_); // for one entry at a time: others wait for it
    return store_->cleanDataForKey(key);
}

void UVFSObjectCache::trim(quint64 total, quint64 limit, bool byBytes) {
    // Each round fetches the oldest entries again and counts down from the total taken at the
    // start. From 40 entries to 10, the first round cleans 16 and leaves 24, the second cleans 14
    // and stops. A round that cleans nothing ends the loop, or entries that must stay would be
    // fetched forever.
    for (bool cleaned = true; total > limit && cleaned;) {
        cleaned = false;
        for (const UVFSStore::Item& item : store_->oldestItems(trimBatch)) {
            if (total <= limit)
                break;
            if (!clean(item.key))
                continue;
            // The total is unsigned: an item larger than what is left of it, perhaps written
            // since, must not wrap it round.
            total -= std::min<quint64>(total, byBytes ? item.size : 1);
            cleaned = true;
        }
    }
}

void UVFSObjectCache::trimToCount(quint64 count) {
    if (kind_ != UVFSPerformanceLogger::SQLiteCache)
        memory_.trimToCount(count);
    trim(totalCount(), count, false);
}

void UVFSObjectCache::trimToBytes(quint64 bytes) {
    trim(totalByte(), bytes, true);
}

void UVFSObjectCache::trimToTime(double ageInSeconds) {
    const double cutOff = double(QDateTime::currentMSecsSinceEpoch()) - ageInSeconds * 1000;
    // An age of 60 gives a moment 60000 milliseconds ago. One that reaches back beyond 1970 leaves
    // nothing to clean, and an infinite one wouldn't fit into qint64.
    if (cutOff <= 0)
        return;
    for (const UVFSStore::Item& item : store_->itemsEarlierThan(qint64(cutOff)))
        clean(item.key);
}

template <class Operation, class ResultBlock>
void UVFSObjectCache::runLater(Operation operation, ResultBlock block) {
    if (!block)
        return;
    // The operation holds a bare pointer to the cache, so the task first asks life_ whether that
    // still exists. If not, the block is called all the same, with false, 0 or an invalid value
    // where it takes a result.
    queue_.async([life = std::weak_ptr(life_), operation = std::move(operation), block = std::move(block)] {
        using Result = std::invoke_result_t<Operation>;
        if constexpr (std::is_void_v<Result>) {
            if (!life.expired())
                operation();
            block();
        } else {
            block(life.expired() ? Result() : operation());
        }
    });
}

void UVFSObjectCache::containsObjectForKey(const UVFSKey& key, Block<bool> block) {
    runLater([=, this] { return containsObjectForKey(key); }, std::move(block));
}

void UVFSObjectCache::objectForKey(const UVFSKey& key, bool skipMemory, Block<QVariant> block) {
    runLater([=, this] { return objectForKey(key, skipMemory); }, std::move(block));
}

void UVFSObjectCache::setObject(const QVariant& object, const UVFSKey& key, quint64 options, Block<> block) {
    // An empty lambda in place of a missing block gets past the check in runLater(), so the value
    // is stored all the same. The block isn't told whether that worked.
    runLater([=, this] { setObject(object, key, options); }, block ? std::move(block) : [] {});
}

void UVFSObjectCache::removeObjectForKey(const UVFSKey& key, Block<> block) {
    runLater([=, this] { removeObjectForKey(key); }, block ? std::move(block) : [] {});
}

void UVFSObjectCache::removeAllObjects(Block<> block) {
    runLater([this] { removeAllObjects(); }, block ? std::move(block) : [] {});
}

void UVFSObjectCache::totalCount(Block<quint64> block) {
    runLater([this] { return totalCount(); }, std::move(block));
}

void UVFSObjectCache::totalByte(Block<quint64> block) {
    runLater([this] { return totalByte(); }, std::move(block));
}

void UVFSObjectCache::trimToCount(quint64 count, Block<> block) {
    runLater([=, this] { trimToCount(count); }, std::move(block));
}

void UVFSObjectCache::trimToBytes(quint64 bytes, Block<> block) {
    runLater([=, this] { trimToBytes(bytes); }, std::move(block));
}

void UVFSObjectCache::trimToTime(double ageInSeconds, Block<> block) {
    runLater([=, this] { trimToTime(ageInSeconds); }, std::move(block));
}
