/*
 * Adds up how long the steps of one cache read or write take and reports the sums to the
 * registered logger. The constructor makes the object the thread's `current`, a Step that ends on
 * that thread adds its time there, and commit() sends the result. The destructor puts back the
 * measurement that was going on before, so nested ones must end in reverse order, on the thread
 * that began them.
 */
#include "UVFSPerformanceLogger.h"

#include "UVFSAdapterManager.h"

using namespace Qt::StringLiterals;

namespace {

const QString page = u"UlvoVfsSDK"_s;

// Indexed by Cache, like the memory names below, and the costs by Cost: their order must follow
// the enums.
constexpr std::array cacheNames = {"SQLiteCache"_L1, "FileCache"_L1, "LevelFileCache"_L1};
constexpr std::array memoryNames = {"SQLiteMemoryCache"_L1, "FileMemoryCache"_L1, "LevelFileMemoryCache"_L1};
constexpr std::array costNames = {"NameCost"_L1,    "IndexCost"_L1,   "VerifyCost"_L1,
                                  "IOCost"_L1,      "EncryptCost"_L1, "UpdateCost"_L1,
                                  "ArchiveCost"_L1, "MemoryCost"_L1,  "DiskCost"_L1};

std::shared_ptr<UVFSLoggerProtocol> registeredLogger() {
    auto logger = UVFSAdapterManager::sharedManager().adapterImp<UVFSLoggerProtocol>();
    if (!logger)
        return nullptr;
    // Reached only with a logger at hand, so operations before one is injected don't use up the
    // registration.
    static std::once_flag registered;
    std::call_once(registered, [&] {
        const QStringList measures = QStringList(costNames.begin(), costNames.end())
                                     << u"TotalCost"_s << u"DataSize"_s;
        for (const auto cache : {UVFSPerformanceLogger::FileCache, UVFSPerformanceLogger::LevelFileCache,
                                 UVFSPerformanceLogger::SQLiteCache})
            logger->registerWithModule(page, cacheNames[cache], measures,
                                       {u"Operation"_s, u"Module"_s, u"HitMemory"_s});
    });
    return logger;
}

} // namespace

thread_local UVFSPerformanceLogger* UVFSPerformanceLogger::current = nullptr;

UVFSPerformanceLogger::UVFSPerformanceLogger(Cache cache, const QString& module)
    : logger_(registeredLogger()), outer_(current), cache_(cache), module_(module) {
    current = logger_ ? this : nullptr;
}

UVFSPerformanceLogger::~UVFSPerformanceLogger() {
    current = outer_;
}

UVFSPerformanceLogger::Step::Step(Cost cost) : cost_(cost) {
    if (current)
        start_ = std::chrono::steady_clock::now();
}

// Nested steps each count in full: 3 ms of IOCost within 5 ms of DiskCost add 3 to the one and 5
// to the other. A step must begin inside the measurement it ends in, or its start may not be set.
UVFSPerformanceLogger::Step::~Step() {
    if (current)
        current->milliseconds_[cost_] +=
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start_).count();
}

void UVFSPerformanceLogger::commit(bool isRead, bool hitMemory, qint64 dataSize, const LQError* error) {
    if (!logger_)
        return;
    // A failed read counts as a miss too, since didFail() passes false for hitMemory.
    if (isRead) {
        const QString front = module_ + u'-' + memoryNames[cache_];
        if (hitMemory)
            logger_->commitSuccessWithPage(page, u"MemoryCacheHitRate"_s, front);
        else
            logger_->commitFailWithPage(page, u"MemoryCacheHitRate"_s, {}, {}, front);
    }
    const QString operation = isRead ? u"Read"_s : u"Write"_s;
    const QString point = cacheNames[cache_] + operation;
    if (error)
        return logger_->commitFailWithPage(page, point, QString::number(error->code), error->message,
                                           module_);
    logger_->commitSuccessWithPage(page, point, module_);

    // Only these three make up the total: other steps may be parts of them and would count twice.
    QVariantMap measures{
        {u"TotalCost"_s, milliseconds_[MemoryCost] + milliseconds_[ArchiveCost] + milliseconds_[DiskCost]},
        {u"DataSize"_s, dataSize}};
    for (size_t cost = 0; cost < costNames.size(); ++cost) {
        // A read leaves out NameCost, a write UpdateCost, and SQLiteCache all three of files, so
        // its writes report five of the nine.
        const bool isOfFiles = cost == NameCost || cost == IndexCost || cost == VerifyCost;
        const bool isOfOther = cost == (isRead ? NameCost : UpdateCost);
        if (!isOfOther && !(isOfFiles && cache_ == SQLiteCache))
            measures.insert(costNames[cost], milliseconds_[cost]);
    }
    logger_->commitWithModule(
        page, cacheNames[cache_],
        {{u"Operation"_s, operation}, {u"Module"_s, module_}, {u"HitMemory"_s, hitMemory}}, measures);
}
