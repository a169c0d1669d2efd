/*
 * A transfer that reports by callbacks becomes a call that blocks until there is a result or a
 * stop is requested. The callbacks and the waiting thread share one state, which the result's
 * callback keeps alive.
 */
#include "QZVDownloadTask.h"

#include "QZVOperation.h"
#include "platform/SerialQueue.h"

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
    Transfer transfer({.request = request, .partPath = path, .largestSize = limit},
                      {[progress = progress](qint64 fetched, qint64 expected) {
                           // Without an expected size there is no fraction to tell; 256 of 1024
                           // bytes are 0.25.
                           if (progress && expected > 0)
                               progress(double(fetched) / double(expected));
                       },
                       [wait](const TransferResult& result) {
                           const std::lock_guard lock(wait->mutex);
                           wait->result = result;
                           wait->ended.notify_all();
                       }});
    const platform::LentPlace lent;
    // Declared last, so it is released first: a callback can still take the mutex while the
    // transfer is being destroyed.
    std::unique_lock lock(wait->mutex);
    // The result is looked for before sleeping, so one that came early isn't missed, and it wins
    // over a stop. False means stopped without a result.
    if (!wait->ended.wait(lock, stop, [&] { return wait->result.has_value(); }))
        return {.error = operationCancelled()};
    TransferResult result = *wait->result;
    if (result.error)
        result.error->message = u"%1: %2"_s.arg(url.toString(), result.error->message);
    return result;
}
