#include "CountedSoundServer.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <mutex>
#include <optional>
#include <pulse/pulseaudio.h>
#include <span>
#include <thread>
#include <unistd.h>
#include <utility>

using namespace test::soundServer;
using Frame = test::StereoFrame;
using Task = std::function<void()>;

static constexpr int64_t frameSize = sizeof(Frame);
static constexpr int64_t deviceRate = 44100;
static constexpr int64_t stepsPerSecond = std::chrono::seconds(1) / step;
static constexpr pa_usec_t stepTime = std::chrono::microseconds(step).count();

// All below the main loop's lock, as its callbacks are.
static std::mutex mutex;
static std::condition_variable_any changed;
static std::deque<Task> callbacks; // for the main loop's thread
static std::vector<Task> messages; // on their way to the server
static pa_usec_t now = 1'000'000'000;

std::vector<Frame> test::soundServer::heard;
Task test::soundServer::onStep;
std::chrono::seconds test::soundServer::clockSetBy;
std::chrono::microseconds test::soundServer::deviceDelay = step;
bool test::soundServer::misleads = false;
bool test::soundServer::isCutOff = false;

static void callLater(Task task) {
    callbacks.push_back(std::move(task));
    changed.notify_all();
}

static void deliver() {
    for (const Task& arrive : std::exchange(messages, {}))
        arrive();
}

struct pa_threaded_mainloop {
    std::jthread thread;
};

struct pa_context {
    pa_context_state_t state = PA_CONTEXT_UNCONNECTED;
    Task onState;
};

struct pa_stream {
    // What the library knows.
    pa_stream_state_t state = PA_STREAM_UNCONNECTED;
    Task onState, onReport, onDrained;
    std::function<void(size_t)> onRequest;
    int64_t requested = 0; // bytes
    std::vector<Frame> block;
    pa_timing_info timing = {};
    bool isTimed = false;
    int reportInterval = 1, nextReport = 1; // steps

    // What the server knows; numbers are frames.
    bool isConnected = false, isCorked = false;
    std::vector<Frame> sound; // all that was ever given
    int64_t rate = 0, read = 0, written = 0, missing = 0, leastRequest = 0;
    bool waits = false; // for more when it has run dry, else it plays on

    Frame at(int64_t frame) const { return frame < int64_t(sound.size()) ? sound[size_t(frame)] : Frame(); }

    void play(std::span<Frame> device) {
        for (int64_t i = 0; i < int64_t(device.size()); ++i) {
            const int64_t place = i * rate, part = place % deviceRate;
            const Frame one = at(read + place / deviceRate), next = at(read + place / deviceRate + 1);
            for (const size_t channel : {0, 1})
                device[size_t(i)][channel] +=
                    int16_t(one[channel] + (next[channel] - one[channel]) * part / deviceRate);
        }
        const int64_t played = std::min(rate / stepsPerSecond, waits ? written - read : INT64_MAX);
        read += played;
        missing += played;
    }

    // What comes too late is not heard, but counts.
    void write(int64_t offset, const std::vector<Frame>& frames) {
        written += offset;
        sound.resize(std::max(sound.size(), size_t(written) + frames.size()));
        std::ranges::copy(frames, sound.begin() + written);
        written += int64_t(frames.size());
    }

    void flush() {
        missing += written - read;
        written = read;
        sound.resize(size_t(written));
    }

    // Reports come ever more rarely until something happens.
    void reportSoon() { reportInterval = nextReport = 1; }

    void callBack() {
        if (!isConnected)
            return;
        if (--nextReport == 0) {
            nextReport = reportInterval = std::min(reportInterval * 2, 64);
            timing.write_index = written * frameSize;
            timing.read_index = read * frameSize;
            timing.write_index_corrupt = false;
            timing.playing = !isCorked;
            timing.sink_usec = timing.configured_sink_usec = pa_usec_t(deviceDelay.count());
            pa_timeval_store(&timing.timestamp, now + std::chrono::microseconds(clockSetBy).count());
            isTimed = true;
            onReport();
        }
        if (missing >= leastRequest) {
            requested += std::exchange(missing, 0) * frameSize;
            onRequest(pa_stream_writable_size(this));
        }
        if (onDrained && read >= written)
            std::exchange(onDrained, nullptr)();
    }
};

// Kept for good: what is on its way may mean one that was dropped.
static std::deque<pa_context> contexts;
static std::deque<pa_stream> streams;

// --- Time ---

// What the system tells of the other threads, also how often each has run; nothing while one is awake.
static std::optional<std::string> sleepingThreads() {
    std::string all;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        if (thread.path().filename() == std::to_string(gettid()))
            continue;
        const std::string status = test::readFile(thread.path() / "status");
        if (status.find("\nState:\tS") == status.npos)
            return std::nullopt;
        all += status;
    }
    return all;
}

// Two looks at one picture: no thread has run in between.
void test::soundServer::settle() {
    std::optional<std::string> before, seen = sleepingThreads();
    do {
        if (!seen)
            usleep(100);
        before = std::exchange(seen, sleepingThreads());
    } while (!seen || seen != before);
}

void test::soundServer::pass(std::chrono::microseconds time) {
    for (; time.count() > 0; time -= step) {
        settle();
        {
            const std::lock_guard lock(mutex);
            now += stepTime;
            heard.resize(heard.size() + deviceRate / stepsPerSecond);
            for (pa_stream& stream : streams)
                if (stream.isConnected && !stream.isCorked)
                    stream.play(std::span(heard).last(deviceRate / stepsPerSecond));
            deliver(); // too late for what was just played
            if (isCutOff)
                continue;
            callLater([] {
                for (pa_stream& stream : streams)
                    stream.callBack();
                if (onStep)
                    onStep();
            });
        }
        settle();
    }
}

// The player sleeps once: until its last sound has died away.
int nanosleep(const timespec* time, timespec*) {
    pass(std::chrono::seconds(time->tv_sec) + std::chrono::microseconds(time->tv_nsec / 1000));
    return 0;
}

pa_usec_t pa_rtclock_now() {
    return now;
}

pa_usec_t pa_timeval_age(const timeval* time) {
    return now + std::chrono::microseconds(clockSetBy).count() - pa_timeval_load(time);
}

// --- The main loop ---

pa_threaded_mainloop* pa_threaded_mainloop_new() {
    return new pa_threaded_mainloop;
}

void pa_threaded_mainloop_free(pa_threaded_mainloop* loop) {
    delete loop;
    deliver();
}

int pa_threaded_mainloop_start(pa_threaded_mainloop* loop) {
    loop->thread = std::jthread([](std::stop_token stop) {
        std::unique_lock lock(mutex);
        while (changed.wait(lock, stop, [] { return !callbacks.empty(); })) {
            const Task call = std::move(callbacks.front());
            callbacks.pop_front();
            call();
        }
    });
    return 0;
}

void pa_threaded_mainloop_stop(pa_threaded_mainloop* loop) {
    loop->thread = {};
}

void pa_threaded_mainloop_lock(pa_threaded_mainloop*) {
    mutex.lock();
}

void pa_threaded_mainloop_unlock(pa_threaded_mainloop*) {
    mutex.unlock();
}

void pa_threaded_mainloop_wait(pa_threaded_mainloop*) {
    changed.wait(mutex);
}

void pa_threaded_mainloop_signal(pa_threaded_mainloop*, int) {
    changed.notify_all();
}

void pa_threaded_mainloop_set_name(pa_threaded_mainloop*, const char*) {}

pa_mainloop_api* pa_threaded_mainloop_get_api(pa_threaded_mainloop*) {
    return nullptr;
}

// --- The connection ---

pa_context* pa_context_new_with_proplist(pa_mainloop_api*, const char*, const pa_proplist*) {
    return &contexts.emplace_back();
}

void pa_context_set_state_callback(pa_context* context, pa_context_notify_cb_t call, void* data) {
    context->onState = [=] { call ? call(context, data) : void(); };
}

int pa_context_connect(pa_context* context, const char*, pa_context_flags_t, const pa_spawn_api*) {
    context->state = PA_CONTEXT_CONNECTING;
    callLater([=] {
        context->state = PA_CONTEXT_READY;
        context->onState();
    });
    return 0;
}

pa_context_state_t pa_context_get_state(const pa_context* context) {
    return context->state;
}

void pa_context_disconnect(pa_context* context) {
    context->state = PA_CONTEXT_TERMINATED;
}

void pa_context_unref(pa_context*) {}

// --- The streams ---

pa_stream* pa_stream_new_with_proplist(pa_context*, const char*, const pa_sample_spec* format,
                                       const pa_channel_map*, pa_proplist*) {
    pa_stream& stream = streams.emplace_back();
    stream.rate = format->rate;
    return &stream;
}

void pa_stream_set_state_callback(pa_stream* stream, pa_stream_notify_cb_t call, void* data) {
    stream->onState = [=] { call ? call(stream, data) : void(); };
}

void pa_stream_set_latency_update_callback(pa_stream* stream, pa_stream_notify_cb_t call, void* data) {
    stream->onReport = [=] { call ? call(stream, data) : void(); };
}

void pa_stream_set_write_callback(pa_stream* stream, pa_stream_request_cb_t call, void* data) {
    stream->onRequest = [=](size_t bytes) { call ? call(stream, bytes, data) : void(); };
}

// It begins without a minimum to be filled first, and reports its time by itself.
int pa_stream_connect_playback(pa_stream* stream, const char*, const pa_buffer_attr* buffer,
                               pa_stream_flags_t flags, const pa_cvolume*, pa_stream*) {
    stream->isCorked = flags & PA_STREAM_START_CORKED;
    stream->missing = buffer->tlength / frameSize;
    stream->leastRequest = buffer->minreq / frameSize;
    stream->waits = buffer->prebuf > 0;
    stream->state = PA_STREAM_CREATING;
    callLater([=] {
        stream->isConnected = true;
        stream->state = PA_STREAM_READY;
        stream->onState();
        stream->callBack();
    });
    return 0;
}

pa_stream_state_t pa_stream_get_state(const pa_stream* stream) {
    return stream->state;
}

const pa_timing_info* pa_stream_get_timing_info(pa_stream* stream) {
    static pa_timing_info misleading;
    if (!misleads || !stream->isTimed)
        return stream->isTimed ? &stream->timing : nullptr;
    misleading = stream->timing;
    misleading.read_index = misleading.write_index;
    misleading.sink_usec = 0;
    return &misleading;
}

size_t pa_stream_writable_size(const pa_stream* stream) {
    return size_t(std::max<int64_t>(stream->requested, 0));
}

int pa_stream_begin_write(pa_stream* stream, void** data, size_t* bytes) {
    *bytes = std::min<size_t>(*bytes, 65'472); // one block of the library's memory
    stream->block.resize(*bytes / frameSize);
    *data = stream->block.data();
    return 0;
}

int pa_stream_write(pa_stream* stream, const void*, size_t bytes, pa_free_cb_t, int64_t offset,
                    pa_seek_mode_t) {
    stream->block.resize(bytes / frameSize);
    messages.push_back([=, frames = std::move(stream->block)] { stream->write(offset / frameSize, frames); });
    stream->requested -= offset + int64_t(bytes);
    stream->timing.write_index += offset + int64_t(bytes);
    return 0;
}

pa_operation* pa_stream_cork(pa_stream* stream, int isCorked, pa_stream_success_cb_t, void*) {
    messages.push_back([=] {
        stream->isCorked = isCorked;
        stream->reportSoon();
    });
    return nullptr;
}

pa_operation* pa_stream_flush(pa_stream* stream, pa_stream_success_cb_t, void*) {
    messages.push_back([=] {
        stream->flush();
        stream->reportSoon();
    });
    stream->timing.write_index_corrupt = true;
    return nullptr;
}

pa_operation* pa_stream_drain(pa_stream* stream, pa_stream_success_cb_t call, void* data) {
    messages.push_back([=] { stream->onDrained = [=] { call(stream, 1, data); }; });
    return nullptr;
}

int pa_stream_disconnect(pa_stream* stream) {
    stream->state = PA_STREAM_TERMINATED;
    messages.push_back([=] { stream->isConnected = false; });
    return 0;
}

void pa_stream_unref(pa_stream*) {}
