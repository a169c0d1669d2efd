#include "Player.h"

#include <semaphore>
#include <utility>

namespace tonvale {
namespace {

constexpr int32_t wrongState = -18;
using source_result::ended;
constexpr int32_t alreadyThere = -97; // playing or paused already

} // namespace

PlayerSetup& playerSetup() {
    static PlayerSetup setup;
    return setup;
}

// Carries what happens in a session to the delegate, and failures to the
// command thread. Its calls come with locks held, so it only posts.
class Player::SessionEvents final : public PlaySession::Events, public MediaSourceObserver {
public:
    SessionEvents(Player& player, uint32_t opening) : player_(player), opening_(opening) {}

    void onPlaying() override { post(player_message::playing); }
    void onStarved() override { post(player_message::bufferingStarted); }
    void onSeekDone() override { post(player_message::seekDone); }
    void onPlayedOut(int32_t code) override {
        if (code == ended)
            post(player_message::completed);
        else
            fail(code);
    }
    void onDeviceLost() override {
        const auto deadline = std::chrono::steady_clock::now() + player_.setup_.devicePatience;
        player_.commands_.post(
            [&player = player_, opening = opening_, deadline] { player.reopenOutput(opening, deadline); });
    }

    void onHttpHeader(int status) override { post(player_message::httpHeader, status); }
    void onBytesReceived(int64_t count) override { player_.received_ += count; }
    void onStreamCached() override { post(player_message::streamCached); }

private:
    void post(int32_t message, int32_t value = 0) { player_.events_.post(opening_, message, value); }

    void fail(int32_t code) {
        player_.commands_.post([&player = player_, opening = opening_, code] {
            const int32_t httpStatus = player.openSession_ ? player.openSession_->httpStatus() : 0;
            player.sessionFailed(opening, code, httpStatus);
        });
    }

    Player& player_;
    const uint32_t opening_;
};

Player::Player() = default;

Player::~Player() {
    stop();
    std::binary_semaphore closed(0);
    commands_.post([&] { closed.release(); });
    closed.acquire();
}

void Player::setSpeedInterval(std::chrono::seconds interval) {
    speedInterval_ = interval;
}

void Player::setVolume(float volume) {
    if (volume_.exchange(volume) == volume)
        return;
    std::lock_guard lock(mutex_);
    if (session_)
        session_->followVolume();
}

void Player::open(const std::string& address, bool useCacheFile) {
    std::stop_source fresh;
    std::unique_lock lock(mutex_);
    const uint32_t opening = events_.nextOpening();
    const std::stop_source previous = std::exchange(stopSource_, fresh);
    session_ = nullptr;
    state_ = State::opening;
    lock.unlock();
    previous.request_stop();

    const MediaRequest request{address, useCacheFile ? cachePath_ : std::string()};
    received_ = 0;
    commands_.post(
        [this, request, opening, stop = fresh.get_token()] { openSession(request, opening, stop); });
    if (const auto interval = speedInterval_.load(); interval.count() > 0)
        events_.thread().post([=, this] { reportSpeed(opening, interval); }, interval);
}

void Player::openSession(const MediaRequest& request, uint32_t opening, const std::stop_token& stop) {
    closeSession();
    if (stop.stop_requested())
        return;
    if (!output_) {
        ring_ = std::make_unique<OutputRing>(volume_);
        output_ = setup_.makeOutput();
    }
    sessionEvents_ = std::make_shared<SessionEvents>(*this, opening);
    auto opened = PlaySession::open({MediaSource::open(request, sessionEvents_, stop), setup_.showPicture},
                                    *output_, *ring_, *sessionEvents_, stop);
    if (const auto* failed = std::get_if<PlaySession::Failed>(&opened)) {
        sessionFailed(opening, failed->code, failed->httpStatus);
        return;
    }
    openSession_ = std::move(std::get<std::unique_ptr<PlaySession>>(opened));
    std::lock_guard lock(mutex_);
    if (opening != events_.opening())
        return; // the command that replaced it closes it
    session_ = openSession_.get();
    session_->setTempo(tempo_);
    state_ = prepared;
    events_.post(opening, player_message::prepared);
}

void Player::closeSession() {
    {
        std::lock_guard lock(mutex_);
        if (session_ == openSession_.get())
            session_ = nullptr;
    }
    openSession_.reset();
}

// A headset was unplugged, or the sound server starts anew: the music goes on elsewhere.
void Player::reopenOutput(uint32_t opening, std::chrono::steady_clock::time_point deadline) {
    std::unique_lock lock(mutex_);
    if (opening != events_.opening())
        return;
    const std::stop_token stop = stopSource_.get_token();
    lock.unlock();
    if (output_->reopen(stop) == 0)
        return;
    if (std::chrono::steady_clock::now() >= deadline)
        sessionFailed(opening, noSoundDevice, 0);
    else // no sound server tells when it comes
        commands_.post([=, this] { reopenOutput(opening, deadline); }, std::chrono::milliseconds(250));
}

void Player::sessionFailed(uint32_t opening, int32_t code, int32_t httpStatus) {
    std::unique_lock lock(mutex_);
    if (opening != events_.opening())
        return;
    state_ = stopped;
    const std::stop_source source = stopSource_;
    lock.unlock();
    source.request_stop();
    closeSession();
    events_.post(opening, player_message::error, code, httpStatus);
    events_.post(opening, player_message::stopped);
}

int32_t Player::start() {
    std::lock_guard lock(mutex_);
    if (state_ == playing || state_ == paused)
        return alreadyThere;
    if (state_ != prepared)
        return wrongState;
    state_ = playing;
    session_->play();
    return 0;
}

int32_t Player::pause() {
    std::lock_guard lock(mutex_);
    if (state_ != playing)
        return state_ == paused ? alreadyThere : wrongState;
    state_ = paused;
    pausedAt_ = std::chrono::steady_clock::now();
    session_->pause();
    events_.post(events_.opening(), player_message::paused);
    return 0;
}

int32_t Player::resume() {
    std::lock_guard lock(mutex_);
    if (state_ != paused)
        return state_ == playing ? alreadyThere : wrongState;
    state_ = playing;
    if (std::chrono::steady_clock::now() - pausedAt_ >= setup_.longPause)
        session_->seek(session_->positionMs(), false);
    session_->play();
    return 0;
}

void Player::stop() {
    std::unique_lock lock(mutex_);
    const uint32_t opening = events_.nextOpening();
    state_ = stopped;
    session_ = nullptr;
    const std::stop_source source = stopSource_;
    lock.unlock();
    source.request_stop();
    commands_.post([this, opening] {
        closeSession();
        events_.post(opening, player_message::stopped);
    });
}

int32_t Player::seek(int64_t timeMs) {
    std::lock_guard lock(mutex_);
    if (!session_)
        return wrongState;
    pausedAt_ = std::chrono::steady_clock::now(); // seeking renews the connection as well
    session_->seek(timeMs);
    return 0;
}

void Player::setTempo(double tempo) {
    std::lock_guard lock(mutex_);
    tempo_ = tempo;
    if (session_)
        session_->setTempo(tempo);
}

Player::State Player::state() const {
    std::lock_guard lock(mutex_);
    return state_;
}

int64_t Player::positionMs() const {
    std::lock_guard lock(mutex_);
    return session_ ? session_->positionMs() : 0;
}

int64_t Player::durationMs() const {
    std::lock_guard lock(mutex_);
    return session_ ? session_->durationMs() : 0;
}

bool Player::isDurationGuessed() const {
    std::lock_guard lock(mutex_);
    return session_ && session_->isDurationGuessed();
}

int64_t Player::fileSize() const {
    std::lock_guard lock(mutex_);
    return session_ ? std::max<int64_t>(session_->size(), 0) : wrongState;
}

void Player::reportSpeed(uint32_t opening, std::chrono::seconds interval) {
    {
        std::lock_guard lock(mutex_);
        if (opening != events_.opening() || state_ == stopped)
            return;
    }
    const int64_t kilobytes = received_.exchange(0) / 1024;
    events_.post(opening, player_message::downloadSpeed, int32_t(kilobytes / interval.count()));
    events_.thread().post([=, this] { reportSpeed(opening, interval); }, interval);
}

} // namespace tonvale
