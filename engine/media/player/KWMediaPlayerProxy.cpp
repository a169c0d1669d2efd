#include "tonvale/KWMediaPlayerProxy.h"

#include "Log.h"
#include "MediaSource.h"
#include "Player.h"
#include "ScrambledFile.h"

#include <algorithm>

namespace tonvale {

bool hasSound(const std::string& path) {
    return std::holds_alternative<std::unique_ptr<MediaSource>>(MediaSource::open({path, {}}, nullptr, {}));
}

MediaTime soundLength(const std::string& path) {
    const auto opened = MediaSource::open({path, {}}, nullptr, {});
    const auto* const source = std::get_if<std::unique_ptr<MediaSource>>(&opened);
    return {source ? (*source)->audio().durationMs : 0};
}

struct KWMediaPlayerProxy::Private {
    Player player;
};

KWMediaPlayerProxy::KWMediaPlayerProxy() : d(std::make_unique<Private>()) {}

KWMediaPlayerProxy::~KWMediaPlayerProxy() = default;

void KWMediaPlayerProxy::setLogOpenSwitch(int on) {
    g_LogOpenFlag = on;
}

void KWMediaPlayerProxy::SetSpeedMonitortime(int seconds) {
    d->player.setSpeedInterval(std::chrono::seconds(std::max(seconds, 0)));
}

void KWMediaPlayerProxy::setPlayerDelegate(std::weak_ptr<KWMediaPlayerEventChangedProtocol> delegate) {
    d->player.events().setDelegate(std::move(delegate));
}

int32_t KWMediaPlayerProxy::playWithUrl(const std::string& url, int flag) {
    constexpr int withoutCacheFile = 1;
    d->player.open(url, (flag & withoutCacheFile) == 0);
    return 0;
}

int32_t KWMediaPlayerProxy::SetCacheFilePath(const std::string& path) {
    constexpr size_t longestPath = 1023;
    if (path.size() > longestPath)
        return -6;
    d->player.setCachePath(path);
    return 0;
}

int32_t KWMediaPlayerProxy::start() {
    return d->player.start();
}

int32_t KWMediaPlayerProxy::pause(int) {
    return d->player.pause();
}

int32_t KWMediaPlayerProxy::resume(int) {
    return d->player.resume();
}

int32_t KWMediaPlayerProxy::stop() {
    d->player.stop();
    return 0;
}

int32_t KWMediaPlayerProxy::setPosition(MediaTime position) {
    if (position.timescale <= 0)
        return -6;
    const double milliseconds = double(position.value) * 1000 / position.timescale;
    return d->player.seek(int64_t(std::clamp(milliseconds, 0.0, 1e12)));
}

int32_t KWMediaPlayerProxy::setTempo(float tempo) {
    // Beyond, the pieces that are left out or repeated can be heard.
    constexpr float slowest = 0.5F;
    constexpr float fastest = 2;
    if (!(tempo >= slowest && tempo <= fastest))
        return -6;
    d->player.setTempo(tempo);
    return 0;
}

MediaTime KWMediaPlayerProxy::getPosition() const {
    return {d->player.positionMs()};
}

MediaTime KWMediaPlayerProxy::duration() const {
    return {d->player.durationMs()};
}

bool KWMediaPlayerProxy::isDurationGuessed() const {
    return d->player.isDurationGuessed();
}

int32_t KWMediaPlayerProxy::getPlayStatus() const {
    return d->player.state();
}

int64_t KWMediaPlayerProxy::fileSize() const {
    return d->player.fileSize();
}

void KWMediaPlayerProxy::setVolume(float volume) {
    d->player.setVolume(volume);
}

bool KWMediaPlayerProxy::IsEnCrypted(const std::string& path) const {
    return isScrambled(path);
}

int32_t KWMediaPlayerProxy::EnCryptoFile(const std::string& source, const std::string& target) {
    return scrambleFile(source, target);
}

} // namespace tonvale
