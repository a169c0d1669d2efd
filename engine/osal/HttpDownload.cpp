/*
 * Fetches a file from a given position to its end through as many GETs as that takes, handing the
 * bytes to a sink in order. Each turn of the loop in run() is one request: onAnswer checks that
 * the answer goes on with the same file, and onBytes drops what is already there and moves the
 * position. The flags they set decide afterwards whether to return, ask again at once or pause
 * first.
 */
#include "HttpDownload.h"

#include "Log.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <utility>

namespace tonvale {
namespace {

// Waits on a condition that nobody signals, so that only the time or a stop request ends it.
void pause(std::chrono::milliseconds time, const std::stop_token& stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
}

} // namespace

HttpDownload::End HttpDownload::run(int64_t from, const HttpFileIdentity* known, Sink& sink,
                                    const std::stop_token& stop) {
    using TransferEnd = HttpTransfer::End;
    // Enough to ride out a change of network, and over before a listener gives up.
    constexpr int mostFruitlessTries = 3;
    constexpr int64_t worthATry = 64 << 10;

    int64_t position = from;
    std::optional<HttpFileIdentity> file;
    if (known)
        file = *known;
    bool told = false;
    bool failed = false;
    bool ended = false;

    for (int fruitless = 0; fruitless < mostFruitlessTries;) {
        bool fromStart = false;
        bool isBusy = false;
        int64_t surplus = 0; // bytes we have already, sent again by a server without ranges
        const auto onAnswer = [&](const HttpAnswer& answer) {
            status_ = answer.status;
            // The exchange lets just one answer through to the observer, over all connections that
            // share these settings.
            if (!settings_->headerTold.exchange(true))
                settings_->observer->onHttpHeader(answer.status);
            // "Nothing behind this": of a file whose size nobody told, its end.
            if (answer.status == 416 && position > 0 && (!file || file->size < 0)) {
                ended = true;
                return false;
            }
            // Of a file that was there a moment ago: like a lost connection, it passes.
            if (answer.status >= 500 && file) {
                isBusy = true;
                return false;
            }
            // A part is of use only if it starts where we asked; a 200 brings the file from its
            // first byte.
            if (answer.status != 200 && !(answer.status == 206 && answer.from == position)) {
                failed = true;
                return false;
            }
            const HttpFileIdentity found{answer.size, answer.validator};
            if (file && *file != found) {
                file.reset();
                // The body of a 200 is the new file from its start and is taken as it comes, while
                // a part is refused and the next turn asks from 0.
                position = 0;
                told = false;
                failed = !sink.startOver();
                fromStart = answer.status != 200; // the server overlooked If-Range
                if (failed || fromStart)
                    return false;
            } else if (answer.status == 200) {
                // Asked from 5000 on but sent everything, we skip the first 5000 bytes.
                surplus = position;
            }
            file = found;
            if (!std::exchange(told, true))
                sink.onFile(found);
            return true;
        };
        const int64_t before = position;
        const auto onBytes = [&](const uint8_t* data, size_t size) {
            settings_->observer->onBytesReceived(int64_t(size));
            const auto dropped = size_t(std::min<int64_t>(surplus, int64_t(size)));
            surplus -= int64_t(dropped);
            position += int64_t(size - dropped);
            return size == dropped || sink.onBytes(data + dropped, size - dropped);
        };

        const HttpTransfer::Request request{settings_->address, position, file ? file->validator : "",
                                            settings_->patience};
        const TransferEnd end = transfer_.get(request, onAnswer, onBytes, stop);
        if (end == TransferEnd::cancelled)
            return End::cancelled;
        // onAnswer refused this answer itself, so this has to come before the refusals below.
        if (ended)
            return End::complete;
        // A body that ends short of the known size is treated like a lost connection and
        // continued.
        if (end == TransferEnd::complete && !failed && (file->size < 0 || position >= file->size))
            return End::complete;
        // Counted without a pause, so that a server that keeps doing this can't hold us here
        // forever.
        if (fromStart && !failed) {
            ++fruitless;
            continue;
        }
        // The other reasons to refuse are ruled out by now: it was the sink that wanted no more
        // bytes.
        if (end == TransferEnd::refused && !failed && !isBusy)
            return End::enough;
        if (failed || end == TransferEnd::impossible)
            break;
        // A try that brought 64 KiB clears the count and the next follows at once. Otherwise the
        // pauses are 400 and 800 ms, and the third fruitless try in a row is the last.
        fruitless = position - before >= worthATry ? 0 : fruitless + 1;
        logLine("connection lost at byte %lld, try %d", static_cast<long long>(position), fruitless);
        if (fruitless > 0 && fruitless < mostFruitlessTries)
            pause(std::chrono::milliseconds(200 << fruitless), stop);
    }
    return stop.stop_requested() ? End::cancelled : End::failed;
}

} // namespace tonvale
