#include "VideoSink.h"

#include "NamedThread.h"

#include <algorithm>
#include <utility>

namespace tonvale {
namespace {

constexpr int64_t tooLateMs = 100; // later, sound and lips part visibly

} // namespace

VideoSink::VideoSink(const VideoStream& stream, const KWVideoCodecAPI& decoder,
                     std::function<int64_t()> soundMs, PictureReceiver show)
    : decoder_(decoder), soundMs_(std::move(soundMs)), show_(std::move(show)) {
    if (decoder_.Open(&handle_) != 0 || !handle_)
        return; // the sound plays without pictures
    const KWVideoConfiguration configuration{stream.configuration.data(),
                                             int32_t(stream.configuration.size())};
    if (configuration.size > 0)
        decoder_.SetParam(handle_, video_param::configuration, &configuration);
    thread_ = startThread("tv-video", [this](std::stop_token stop) { render(std::move(stop)); });
}

VideoSink::~VideoSink() {
    if (!handle_)
        return;
    thread_.request_stop();
    thread_.join();
    decoder_.Close(handle_);
}

void VideoSink::push(MediaFrame frame) {
    if (!handle_)
        return;
    std::lock_guard lock(mutex_);
    frames_.push_back(std::move(frame));
    changed_.notify_one();
}

void VideoSink::flush() {
    std::lock_guard lock(mutex_);
    frames_.clear();
    ++epoch_;
    changed_.notify_one();
}

void VideoSink::render(std::stop_token stop) {
    uint32_t decoded = 0;
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, stop, [this] { return !frames_.empty(); })) {
        MediaFrame frame = std::move(frames_.front());
        frames_.pop_front();
        const uint32_t epoch = epoch_;
        lock.unlock();
        if (std::exchange(decoded, epoch) != epoch) {
            const int32_t flag = 1;
            decoder_.SetParam(handle_, video_param::flush, &flag);
        }
        decode(stop, frame, epoch);
        lock.lock();
    }
}

void VideoSink::decode(std::stop_token stop, MediaFrame& frame, uint32_t epoch) {
    KWBuffer input;
    input.size = int32_t(frame.data.size());
    input.data = frame.data.data();
    input.time = frame.timeMs;
    if (decoder_.SetInputData(handle_, &input) != 0 && input.size > 0)
        return;
    KWVideoBuffer picture;
    KWVideoFormat format;
    while (decoder_.Process(handle_, &picture, &format) == 0) {
        if (!waitUntilDue(stop, picture.time, epoch))
            return;
        if (soundMs_() - picture.time <= tooLateMs)
            show_(picture, format);
    }
}

// False: it is no longer wanted.
bool VideoSink::waitUntilDue(const std::stop_token& stop, int64_t timeMs, uint32_t epoch) {
    std::unique_lock lock(mutex_);
    while (!stop.stop_requested() && epoch == epoch_) {
        const int64_t early = timeMs - soundMs_();
        if (early <= 0)
            return true;
        // In a pause the sound stands still and nobody tells when it goes on.
        changed_.wait_for(lock, stop, std::chrono::milliseconds(std::min<int64_t>(early, 40)),
                          [&] { return epoch != epoch_; });
    }
    return false;
}

} // namespace tonvale
