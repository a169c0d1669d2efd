#include "QZVDownloadTask.h"

#include "QZVOperation.h"
#include "platform/SerialQueue.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

using namespace Qt::StringLiterals;

TransferResult QZVDownloadTask::run(const std::stop_token& stop) const {
    struct Wait {
        std::mutex mutex;
        std::condition_variable_any ended;
        std::optional<TransferResult> result;
    };
    // The transfer may still be telling something when this has stopped waiting.
    const auto wait = std::make_shared<Wait>();
    QNetworkRequest request(url);
    request.setRawHeader("f-refer", referer);
    const auto end = [wait](const TransferResult& result) {
        const std::lock_guard lock(wait->mutex);
        if (!wait->result)
            wait->result = result;
        wait->ended.notify_all();
    };
    constexpr qint64 tooLong = -1103;
    const auto follow = [progress = progress, limit = limit, end](qint64 fetched, qint64 expected) {
        if (std::max(fetched, expected) > limit)
            end({.error = LQError{TransferErrorDomain, tooLong, u"The answer is too long."_s, {}}});
        else if (progress && expected > 0)
            progress(double(fetched) / double(expected));
    };
    Transfer transfer({request, path}, {follow, end});
    const platform::LentPlace lent;
    std::unique_lock lock(wait->mutex);
    if (!wait->ended.wait(lock, stop, [&] { return wait->result.has_value(); }))
        return {.error = operationCancelled()};
    TransferResult result = *wait->result;
    if (result.error && result.error->code == tooLong) {
        transfer.stop();
        discardPart(path);
    }
    if (result.error)
        result.error->message = u"%1: %2"_s.arg(url.toString(), result.error->message);
    return result;
}
