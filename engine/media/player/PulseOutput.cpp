#include "AudioOutput.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <algorithm>
#include <pulse/pulseaudio.h>
#include <string>
#include <thread>
#include <utility>

namespace tonvale {
namespace {

// How much sound the server holds for us. Less wakes this process more often and breaks
// up on a busy machine.
constexpr pa_usec_t serverBuffer = 500 * PA_USEC_PER_MSEC;

// How much of it the server passes to the device ahead of time, where that is its choice.
// Not every device gives it back, so it counts as out of reach: every change is heard later
// by this time. Less wakes the server more often.
constexpr pa_usec_t deviceBuffer = 20 * PA_USEC_PER_MSEC;

// What may pass on to the device while a change is on its way, or at one step.
constexpr pa_usec_t passingOn = 30 * PA_USEC_PER_MSEC;

// Sound that breaks off clicks.
constexpr pa_usec_t fadeOut = 10 * PA_USEC_PER_MSEC;

struct Application {
    std::string name = "Tonvale", icon = "audio-x-generic";
};

Application& application() {
    // Never destroyed: a player may still run while the process ends.
    static auto* const application = new Application;
    return *application;
}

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
        std::this_thread::sleep_for(std::chrono::microseconds(timeToFallSilent()));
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
            const bool isSame = state_ != absent && rate_ == sampleRate;
            // Still playing, the last song has come to its end by itself.
            ring.clear(isSame && state_ == playing && unheardFrames() > 0);
            if (state_ == playing)
                state_ = silent;
            sound_ = 0;
            if (isSame)
                return 0;
            retireStream();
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
        ring_->takeBack(std::min(sound_, ring_->taken() - ring_->heard())); // lost with its device
        sound_ = silence_ = 0;
        if (!connect(stop) || !makeStream(stop)) {
            dropStream();
            dropContext();
            return noSoundDevice;
        }
        state_ = corked;
        ring_->reportFound();
        return 0;
    }

    void run(bool on) override {
        MainloopLock lock(loop_);
        if (on ? state_ == absent : state_ != playing)
            return;
        const State last = std::exchange(state_, on ? playing : silent);
        fade_ = on ? 0 : framesOf(fadeOut);
        if (last != corked)
            return rewrite({});
        const pa_usec_t now = pa_rtclock_now();
        delay_ = retired_ && retiredEnd_ > now ? framesOf(retiredEnd_ - now) : 0;
        give(requestedFrames(pa_stream_writable_size(stream_)));
        forget(pa_stream_cork(stream_, 0, nullptr, nullptr));
    }

    void renew(const std::function<void()>& change) override {
        MainloopLock lock(loop_);
        if (state_ == playing)
            rewrite(change);
        else if (change)
            change();
    }

    void clear() override {
        MainloopLock lock(loop_);
        if (!ring_)
            return;
        sound_ = 0;
        ring_->clear();
        ring_->fadeIn();
    }

    std::chrono::microseconds reactionTime() override {
        MainloopLock lock(loop_);
        return std::chrono::microseconds(outOfReach());
    }

    uint64_t heardFrames() override {
        MainloopLock lock(loop_);
        return ring_->setUnheard(unheardFrames());
    }

private:
    enum State {
        absent,  // no stream, or none that is ready
        corked,  // it stands still: there is nothing to hear
        playing, // it takes the ring's sound
        silent,  // it takes silence until all that it has been given was heard
    };
    bool isRunning() const { return state_ == playing || state_ == silent; }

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
        pa_proplist* const properties = pa_proplist_new();
        pa_proplist_sets(properties, PA_PROP_APPLICATION_ICON_NAME, application().icon.c_str());
        context_ = pa_context_new_with_proplist(pa_threaded_mainloop_get_api(loop_),
                                                application().name.c_str(), properties);
        pa_proplist_free(properties);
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
        pa_stream_set_latency_update_callback(
            stream_, [](pa_stream*, void* self) { static_cast<PulseOutput*>(self)->reported(); }, this);
        pa_buffer_attr buffer;
        buffer.maxlength = uint32_t(-1);
        buffer.tlength = uint32_t(pa_usec_to_bytes(serverBuffer, &format));
        // With 0 the song would run on unheard while this process stands still, and that part be missing.
        buffer.prebuf = OutputRing::bytesPerFrame;
        buffer.minreq = uint32_t(pa_usec_to_bytes((serverBuffer - deviceBuffer) / 2, &format));
        buffer.fragsize = uint32_t(-1);
        constexpr auto flags = pa_stream_flags_t(PA_STREAM_START_CORKED | PA_STREAM_AUTO_TIMING_UPDATE);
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
        if (state_ != absent && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream_))) {
            state_ = absent;
            ring_->reportLost();
        }
    }

    // Reports carry the time of day, which jumps when the clock is set or the machine has slept.
    void reported() {
        if (const pa_timing_info* const timing = pa_stream_get_timing_info(stream_)) // none when it failed
            reportTime_ = pa_rtclock_now() - pa_timeval_age(&timing->timestamp);
    }

    size_t framesOf(pa_usec_t time) const { return size_t(time * rate_ / PA_USEC_PER_SEC); }

    static size_t requestedFrames(size_t bytes) {
        return bytes == size_t(-1) ? 0 : bytes / OutputRing::bytesPerFrame;
    }

    // The server asks for more.
    void serve(size_t bytes) {
        if (!isRunning())
            return;
        // What is pending is only estimated, and after a stall of the server too low.
        const bool hasMore = state_ == playing && !ring_->isHeld();
        if (hasMore || silence_ == 0 || silence_ < pendingFrames())
            return give(requestedFrames(bytes));
        // All sound has been heard.
        state_ = corked;
        silence_ = sound_ = 0;
        forget(pa_stream_cork(stream_, 1, nullptr, nullptr));
        forget(pa_stream_flush(stream_, nullptr, nullptr));
    }

    // Makes anew what the server holds, as far as it is within reach.
    void rewrite(const std::function<void()>& change) {
        ring_->setUnheard(unheardFrames());
        const size_t pending = pendingFrames(), reach = framesOf(outOfReach());
        const size_t old = pending > reach ? pending - reach : 0;
        const size_t silence = std::min(old, silence_);
        const size_t sound = std::min({old - silence, sound_, size_t(ring_->taken() - ring_->heard())});
        silence_ -= silence;
        sound_ -= sound;
        ring_->takeBack(sound);
        if (change)
            change();
        give(std::max(silence + sound, fade_), silence + sound);
    }

    // The first frames take the place of the last `old` ones given.
    void give(size_t frames, size_t old = 0) {
        if (const int64_t left = leftToHear(); left < 0) // run dry, the server has waited for these
            reportTime_ += pa_usec_t(-left) * PA_USEC_PER_SEC / rate_;
        int64_t offset = -int64_t(old * OutputRing::bytesPerFrame);
        while (frames > 0) {
            void* data = nullptr;
            size_t size = frames * OutputRing::bytesPerFrame;
            if (pa_stream_begin_write(stream_, &data, &size) < 0 || !data)
                return;
            const size_t count = fill(static_cast<int16_t*>(data), size / OutputRing::bytesPerFrame);
            pa_stream_write(stream_, data, count * OutputRing::bytesPerFrame, nullptr, offset,
                            PA_SEEK_RELATIVE);
            offset = 0;
            frames -= std::min(frames, count);
        }
        ring_->setUnheard(unheardFrames());
    }

    // Returns how many frames it made.
    size_t fill(int16_t* samples, size_t frames) {
        size_t sound = 0;
        if (delay_ > 0) {
            frames = std::min(frames, delay_);
            delay_ -= frames;
        } else if (state_ == playing) {
            sound = ring_->read(samples, frames);
        } else if (fade_ > 0) {
            frames = std::min(frames, std::exchange(fade_, 0));
            sound = ring_->readFading(samples, frames);
        }
        std::fill(samples + sound * 2, samples + frames * 2, int16_t(0));
        if (sound > 0 && std::exchange(silence_, 0) > 0)
            sound_ = 0;
        sound_ += sound;
        silence_ += frames - sound;
        return frames;
    }

    // Until this time before it is heard, what was given can be overwritten.
    pa_usec_t outOfReach() const {
        const pa_timing_info* const timing = state_ == absent ? nullptr : pa_stream_get_timing_info(stream_);
        return passingOn +
               (timing ? std::max(timing->configured_sink_usec, timing->sink_usec) : deviceBuffer);
    }

    // Until a sound stopped just now has died away.
    pa_usec_t timeToFallSilent() const {
        MainloopLock lock(loop_);
        return isRunning() ? std::min(outOfReach() + fadeOut, serverBuffer) : 0;
    }

    // Frames given to the server and not heard yet: what it last reported, and the time since. Negative for
    // those that it could have played since it ran dry. The library's own clock can lose its way, for good,
    // when a paused stream goes on.
    int64_t leftToHear() const {
        const pa_timing_info* const timing = isRunning() ? pa_stream_get_timing_info(stream_) : nullptr;
        if (!timing || timing->write_index_corrupt || timing->read_index_corrupt)
            return int64_t(sound_ + silence_); // not measured yet
        const int64_t held = (timing->write_index - timing->read_index) / int64_t(OutputRing::bytesPerFrame);
        const size_t heardSince = timing->playing ? framesOf(pa_rtclock_now() - reportTime_) : 0;
        return held + int64_t(framesOf(timing->sink_usec)) - int64_t(heardSince);
    }

    size_t pendingFrames() const { return size_t(std::max<int64_t>(0, leftToHear())); }

    size_t unheardFrames() const {
        const size_t pending = pendingFrames();
        return pending - std::min(pending, silence_);
    }

    static void drop(pa_stream*& stream) {
        if (!stream)
            return;
        pa_stream_set_state_callback(stream, nullptr, nullptr);
        pa_stream_set_write_callback(stream, nullptr, nullptr);
        pa_stream_set_latency_update_callback(stream, nullptr, nullptr);
        pa_stream_disconnect(stream);
        pa_stream_unref(stream);
        stream = nullptr;
    }

    void dropStream() {
        drop(stream_);
        state_ = absent;
    }

    // The last song's end is heard while the next one's stream is made.
    void retireStream() {
        if (!isRunning())
            return dropStream();
        drop(retired_);
        retiredEnd_ = pa_rtclock_now() + unheardFrames() * PA_USEC_PER_SEC / rate_;
        retired_ = std::exchange(stream_, nullptr);
        state_ = absent;
        pa_stream_set_state_callback(retired_, nullptr, nullptr);
        pa_stream_set_write_callback(retired_, nullptr, nullptr);
        pa_stream_set_latency_update_callback(retired_, nullptr, nullptr);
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
    pa_usec_t reportTime_ = 0;     // of what the server last told about stream_
    pa_stream* retired_ = nullptr; // plays its last sound
    pa_usec_t retiredEnd_ = 0;     // when that will have been heard
    OutputRing* ring_ = nullptr;
    uint32_t rate_ = 0;
    State state_ = absent;
    size_t delay_ = 0; // frames of silence before the ring's sound
    size_t fade_ = 0;  // frames of it still to come after run(false)
    // The last frames given: sound without a gap, then silence.
    size_t sound_ = 0;
    size_t silence_ = 0;
};

} // namespace

void setApplication(const std::string& name, const std::string& icon) {
    application() = {name, icon};
}

std::unique_ptr<AudioOutput> makePulseOutput() {
    return std::make_unique<PulseOutput>();
}

} // namespace tonvale
