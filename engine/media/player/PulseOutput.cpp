#include "AudioOutput.h"

#include <cstring>
#include <pulse/pulseaudio.h>
#include <utility>

namespace tonvale {
namespace {

// How much sound the server holds: a change of volume is heard after this time.
// Shorter wakes the callback more often and breaks up on a busy machine.
constexpr pa_usec_t serverBuffer = 50 * PA_USEC_PER_MSEC;

// Sound that breaks off clicks.
constexpr pa_usec_t fadeOut = 10 * PA_USEC_PER_MSEC;

class MainloopLock {
public:
    explicit MainloopLock(pa_threaded_mainloop* loop) : loop_(loop) { pa_threaded_mainloop_lock(loop_); }
    ~MainloopLock() { pa_threaded_mainloop_unlock(loop_); }
    MainloopLock(const MainloopLock&) = delete;
    MainloopLock& operator=(const MainloopLock&) = delete;

private:
    pa_threaded_mainloop* loop_;
};

void forget(pa_operation* operation) {
    if (operation)
        pa_operation_unref(operation);
}

// One connection and one stream. Everything below the mainloop's lock, which its
// callbacks hold by themselves.
class PulseOutput final : public AudioOutput {
public:
    ~PulseOutput() override {
        if (!loop_)
            return;
        {
            MainloopLock lock(loop_);
            dropStream();
            dropContext();
        }
        pa_threaded_mainloop_stop(loop_);
        pa_threaded_mainloop_free(loop_);
    }

    int32_t open(uint32_t sampleRate, OutputRing& ring, std::stop_token stop) override {
        if (!loop_ && !startLoop())
            return noSoundDevice;
        {
            MainloopLock lock(loop_);
            ring_ = &ring;
            ring.clear();
            if (isReady_ && rate_ == sampleRate)
                return 0;
            rate_ = sampleRate;
        }
        return reopen(std::move(stop));
    }

    int32_t reopen(std::stop_token stop) override {
        std::stop_callback wakeUp(stop, [this] {
            MainloopLock lock(loop_);
            pa_threaded_mainloop_signal(loop_, 0);
        });
        MainloopLock lock(loop_);
        retireStream();
        if (!connect(stop) || !makeStream(stop)) {
            dropStream();
            dropContext();
            return noSoundDevice;
        }
        isReady_ = true;
        ring_->reportFound();
        return 0;
    }

    void run(bool on) override {
        MainloopLock lock(loop_);
        if (!isReady_ || running_ == on)
            return;
        if (!on) {
            if (!ring_->isPlayedOut())
                give(bytesOf(fadeOut), &OutputRing::readFading);
            silence_ = 0;
        }
        running_ = on;
        if (on && std::exchange(isCorked_, false)) {
            give(pa_stream_writable_size(stream_)); // what the server asked for meanwhile
            forget(pa_stream_cork(stream_, 0, nullptr, nullptr));
        }
    }

    void clear() override {
        MainloopLock lock(loop_);
        if (!ring_)
            return;
        ring_->clear();
        ring_->fadeIn();
    }

private:
    bool startLoop() {
        loop_ = pa_threaded_mainloop_new();
        pa_threaded_mainloop_set_name(loop_, "tv-output");
        if (pa_threaded_mainloop_start(loop_) == 0)
            return true;
        pa_threaded_mainloop_free(loop_);
        loop_ = nullptr;
        return false;
    }

    bool connect(const std::stop_token& stop) {
        if (context_ && pa_context_get_state(context_) == PA_CONTEXT_READY)
            return true;
        dropContext();
        context_ = pa_context_new(pa_threaded_mainloop_get_api(loop_), "Tonvale");
        pa_context_set_state_callback(
            context_, [](pa_context*, void* self) { static_cast<PulseOutput*>(self)->stateChanged(); }, this);
        if (pa_context_connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0)
            return false;
        while (!stop.stop_requested()) {
            const auto state = pa_context_get_state(context_);
            if (state == PA_CONTEXT_READY)
                return true;
            if (!PA_CONTEXT_IS_GOOD(state))
                return false;
            pa_threaded_mainloop_wait(loop_);
        }
        return false;
    }

    bool makeStream(const std::stop_token& stop) {
        const pa_sample_spec format{PA_SAMPLE_S16NE, rate_, 2};
        pa_proplist* properties = pa_proplist_new();
        pa_proplist_sets(properties, PA_PROP_MEDIA_ROLE, "music");
        stream_ = pa_stream_new_with_proplist(context_, "Music", &format, nullptr, properties);
        pa_proplist_free(properties);
        if (!stream_)
            return false;
        pa_stream_set_state_callback(
            stream_, [](pa_stream*, void* self) { static_cast<PulseOutput*>(self)->stateChanged(); }, this);
        pa_stream_set_write_callback(
            stream_,
            [](pa_stream*, size_t bytes, void* self) { static_cast<PulseOutput*>(self)->serve(bytes); },
            this);
        pa_buffer_attr buffer;
        buffer.maxlength = uint32_t(-1);
        buffer.tlength = uint32_t(pa_usec_to_bytes(serverBuffer, &format));
        buffer.prebuf = 0; // starts when told to
        buffer.minreq = uint32_t(-1);
        buffer.fragsize = uint32_t(-1);
        constexpr auto flags = pa_stream_flags_t(PA_STREAM_START_CORKED | PA_STREAM_ADJUST_LATENCY |
                                                 PA_STREAM_INTERPOLATE_TIMING | PA_STREAM_AUTO_TIMING_UPDATE);
        running_ = false;
        isCorked_ = true;
        if (pa_stream_connect_playback(stream_, nullptr, &buffer, flags, nullptr, nullptr) < 0)
            return false;
        while (!stop.stop_requested()) {
            const auto state = pa_stream_get_state(stream_);
            if (state == PA_STREAM_READY)
                return true;
            if (!PA_STREAM_IS_GOOD(state))
                return false;
            pa_threaded_mainloop_wait(loop_);
        }
        return false;
    }

    void stateChanged() {
        pa_threaded_mainloop_signal(loop_, 0);
        if (isReady_ && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream_))) {
            isReady_ = false;
            ring_->reportLost();
        }
    }

    size_t bytesOf(pa_usec_t time) const {
        return size_t(time * rate_ / PA_USEC_PER_SEC) * OutputRing::bytesPerFrame;
    }

    // The server asks for more.
    void serve(size_t bytes) {
        if (running_)
            return give(bytes);
        if (isCorked_)
            return;
        // What was given before still has to be heard.
        if (silence_ < bytesOf(serverBuffer)) {
            silence_ += bytes;
            return give(bytes, nullptr);
        }
        isCorked_ = true;
        forget(pa_stream_cork(stream_, 1, nullptr, nullptr));
        forget(pa_stream_flush(stream_, nullptr, nullptr));
        pa_threaded_mainloop_signal(loop_, 0);
    }

    using Read = void (OutputRing::*)(int16_t* samples, size_t frames, int64_t pending);

    void give(size_t bytes, Read read = &OutputRing::read) { // null: silence
        if (bytes == size_t(-1))
            return;
        while (bytes >= OutputRing::bytesPerFrame) {
            void* data = nullptr;
            size_t size = bytes;
            if (pa_stream_begin_write(stream_, &data, &size) < 0 || !data)
                return;
            size -= size % OutputRing::bytesPerFrame;
            if (read)
                (ring_->*read)(static_cast<int16_t*>(data), size / OutputRing::bytesPerFrame,
                               pendingFrames());
            else
                std::memset(data, 0, size);
            pa_stream_write(stream_, data, size, nullptr, 0, PA_SEEK_RELATIVE);
            bytes -= std::min(bytes, size);
        }
    }

    int64_t pendingFrames() const {
        pa_usec_t latency = 0;
        int negative = 0;
        if (pa_stream_get_latency(stream_, &latency, &negative) < 0)
            latency = serverBuffer; // not measured yet
        return negative ? 0 : int64_t(latency * rate_ / PA_USEC_PER_SEC);
    }

    static void drop(pa_stream*& stream) {
        if (!stream)
            return;
        pa_stream_set_state_callback(stream, nullptr, nullptr);
        pa_stream_set_write_callback(stream, nullptr, nullptr);
        pa_stream_disconnect(stream);
        pa_stream_unref(stream);
        stream = nullptr;
    }

    void dropStream() {
        drop(stream_);
        isReady_ = false;
    }

    // The last song's end is heard while the next one's stream is made.
    void retireStream() {
        const bool isHeard = isReady_ && !isCorked_;
        if (!isHeard)
            return dropStream();
        drop(retired_);
        retired_ = std::exchange(stream_, nullptr);
        isReady_ = false;
        pa_stream_set_state_callback(retired_, nullptr, nullptr);
        pa_stream_set_write_callback(retired_, nullptr, nullptr);
        forget(pa_stream_drain(
            retired_, [](pa_stream*, int, void* self) { drop(static_cast<PulseOutput*>(self)->retired_); },
            this));
    }

    void dropContext() {
        drop(retired_);
        if (!context_)
            return;
        pa_context_set_state_callback(context_, nullptr, nullptr);
        pa_context_disconnect(context_);
        pa_context_unref(context_);
        context_ = nullptr;
    }

    pa_threaded_mainloop* loop_ = nullptr;
    pa_context* context_ = nullptr;
    pa_stream* stream_ = nullptr;
    pa_stream* retired_ = nullptr; // plays its last sound
    OutputRing* ring_ = nullptr;
    uint32_t rate_ = 0;
    bool isReady_ = false; // stream_ plays or could
    bool running_ = false;
    bool isCorked_ = true; // a little after running_ ends
    size_t silence_ = 0;   // bytes given since then
};

} // namespace

std::unique_ptr<AudioOutput> makePulseOutput() {
    return std::make_unique<PulseOutput>();
}

} // namespace tonvale
