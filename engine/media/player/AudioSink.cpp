#include "AudioSink.h"

#include "NamedThread.h"

#include <utility>

namespace tonvale {

using namespace std::chrono_literals;

// One block waits while the next is made; the ring behind holds the reserve.
static constexpr size_t queuedBlocks = 2;

// The end of a song is told this long before the output needs the next one's sound, so that
// it can follow without a gap. Much longer, and the listener sees the song change too early.
static constexpr auto nextSongTime = 100ms;

static constexpr auto never = std::chrono::steady_clock::time_point::max();

AudioSink::AudioSink(AudioOutput& output, OutputRing& ring, uint32_t sampleRate, AudioSinkEvents& events)
    : output_(output), ring_(ring), sampleRate_(sampleRate), events_(events), effects_(ring, sampleRate),
      effectsWatch_([this] {
          effectsChanged_ = true;
          ring_.notify();
      }),
      thread_(startThread("tv-render", [this](std::stop_token stop) { render(std::move(stop)); })) {}

AudioSink::~AudioSink() {
    close();
    thread_.request_stop();
    ring_.notify();
    thread_.join();
}

bool AudioSink::push(uint32_t epoch, std::vector<int16_t>& samples) {
    std::unique_lock lock(mutex_);
    room_.wait(lock, [&] { return state_ == closed || epoch != epoch_ || queue_.size() < queuedBlocks; });
    if (state_ == closed || epoch != epoch_)
        return false;
    queue_.push_back(std::move(samples));
    ring_.notify();
    return true;
}

void AudioSink::finish(uint32_t epoch, int32_t code) {
    std::lock_guard lock(mutex_);
    if (epoch != epoch_)
        return;
    end_ = code;
    ring_.notify();
}

uint32_t AudioSink::flush(const Start& start) {
    std::lock_guard lock(mutex_);
    output_.run(false);
    output_.clear();
    queue_.clear();
    written_ = 0;
    end_.reset();
    startMs_ = start.timeMs;
    tempo_ = start.tempo;
    if (state_ != paused && state_ != starting)
        state_ = start.announce ? starting : refilling;
    room_.notify_all();
    return ++epoch_;
}

void AudioSink::play() {
    std::lock_guard lock(mutex_);
    state_ = starting;
    ring_.notify();
}

void AudioSink::pause() {
    std::lock_guard lock(mutex_);
    state_ = paused;
    output_.run(false);
}

void AudioSink::followVolume() {
    std::lock_guard lock(mutex_);
    if (state_ == playing)
        output_.renew();
}

void AudioSink::close() {
    std::lock_guard lock(mutex_);
    if (state_ == closed)
        return;
    if (state_ != ended || ring_.written() == 0) // else its end is being heard, and the next song may join it
        output_.run(false);
    state_ = closed;
    output_.clear();
    room_.notify_all();
}

int64_t AudioSink::positionMs() const {
    std::lock_guard lock(mutex_);
    return startMs_ + int64_t(double(output_.heardFrames()) * 1000 * tempo_ / sampleRate_);
}

bool AudioSink::isPlayedOut() const {
    std::lock_guard lock(mutex_);
    return state_ == ended;
}

void AudioSink::render(std::stop_token stop) {
    for (;;) {
        ring_.waitForNews(lookAgain_);
        if (stop.stop_requested())
            return;
        std::unique_lock lock(mutex_);
        lookAgain_ = never;
        if (state_ == closed)
            continue;
        fillRing(lock);
        followOutput();
        if (effectsChanged_.exchange(false))
            followEffects(lock);
    }
}

// Others wait for the lock: what takes long goes without it. False: a flush came
// between, and the work is worth nothing.
template <class Work>
bool AudioSink::doUnlocked(std::unique_lock<std::mutex>& lock, Work work) {
    const uint32_t epoch = epoch_;
    lock.unlock();
    work();
    lock.lock();
    return epoch == epoch_ && state_ != closed;
}

void AudioSink::fillRing(std::unique_lock<std::mutex>& lock) {
    while (!queue_.empty()) {
        const auto& block = queue_.front();
        const size_t frames = block.size() / 2;
        const size_t taken = effects_.take(block.data() + written_ * 2, frames - written_);
        if (taken == 0 || !doUnlocked(lock, [this] { effects_.make(); }))
            return;
        effects_.put();
        written_ += taken;
        if (written_ < frames)
            return;
        queue_.pop_front();
        written_ = 0;
        room_.notify_one();
    }
    if (end_)
        ring_.endStream();
}

void AudioSink::followEffects(std::unique_lock<std::mutex>& lock) {
    effects_.takeWaiting();
    if (doUnlocked(lock, [this] { effects_.remake(); }))
        output_.renew([this] { effects_.putBack(); });
}

void AudioSink::followOutput() {
    if (state_ == closed) // while the lock was free
        return;
    if (ring_.isLost()) {
        if (state_ == playing)
            state_ = refilling;
        if (ring_.takeLoss())
            events_.onDeviceLost();
        return;
    }
    startWhenReady();
    noticeSilence();
}

// A paused song goes on with what is there; only an empty ring fills up first.
void AudioSink::startWhenReady() {
    const bool isDry = ring_.isHeld() && !ring_.isPlayedOut();
    const bool isDue = state_ == starting || state_ == refilling || (state_ == playing && isDry);
    if (!isDue || (isDry && !ring_.readyToStart()))
        return;
    ring_.release();
    output_.run(true);
    if (std::exchange(state_, playing) == starting)
        events_.onPlaying();
}

// The ring is empty some time before the output falls silent.
void AudioSink::noticeSilence() {
    if (state_ != playing || !ring_.isHeld())
        return;
    const bool hasEnded = ring_.isPlayedOut();
    const std::chrono::microseconds left((ring_.taken() - output_.heardFrames()) * 1'000'000 / sampleRate_);
    const std::chrono::microseconds notice = hasEnded ? nextSongTime + output_.reactionTime() : 0ms;
    if (left > notice) {
        lookAgain_ = std::chrono::steady_clock::now() + left - notice + 1ms;
        return;
    }
    state_ = hasEnded ? ended : refilling;
    if (hasEnded)
        events_.onPlayedOut(*end_);
    else
        events_.onStarved();
}

} // namespace tonvale
