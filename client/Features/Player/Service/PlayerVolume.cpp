#include "PlayerVolume.h"

#include "Storage/Module/UVFSCacheManager.h"

#include <QTimerEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int rampSteps = 10, rampInterval = 50;
constexpr int untilSaved = 1000; // after the last step of a slider
constexpr double audible = 0.5;  // instead of silence that nobody chose

const QString volumeKey = u"volume"_s, muteKey = u"mute"_s;

std::shared_ptr<UVFSCache> storage() {
    return UVFSCacheManager::sharedManager().cacheForModule(u"player"_s);
}

double clamped(double volume) {
    return volume > 0 ? std::min(volume, 1.0) : 0; // not a number: 0
}

} // namespace

void PlayerVolume::setVolume(double volume) {
    volume_ = clamped(volume);
    mute_ = volume_ <= 0;
    if (ramp_.isActive()) {
        ramp_.stop();
        gain_ = 1;
    }
    apply();
    saving_.start(untilSaved, this);
    emit volumeChanged(this->volume());
}

void PlayerVolume::setMute(bool mute) {
    if (!mute)
        return setVolume(volume_ > 0 ? volume_ : audible);
    mute_ = true;
    apply();
    saving_.start(untilSaved, this);
    emit volumeChanged(volume());
}

void PlayerVolume::silence() {
    ramp_.stop();
    gain_ = 0;
    apply();
}

void PlayerVolume::rampUp() {
    if (gain_ >= 1)
        return apply();
    rampStart_ = gain_;
    rampStep_ = 0;
    ramp_.start(rampInterval, Qt::PreciseTimer, this);
}

void PlayerVolume::timerEvent(QTimerEvent* event) {
    if (event->timerId() == saving_.timerId()) {
        saving_.stop();
        return save();
    }
    if (++rampStep_ < rampSteps) {
        gain_ = rampStart_ + (1 - rampStart_) * rampStep_ / rampSteps;
    } else {
        ramp_.stop();
        gain_ = 1;
    }
    apply();
}

void PlayerVolume::apply() {
    output_(volume() * gain_);
}

void PlayerVolume::restore() {
    UVFSObjectCache& values = storage()->sqliteCache();
    const QVariant stored = values.objectForKey(volumeKey);
    const double volume = clamped(stored.toDouble());
    // A run that ended muted begins muted; what it had before is not kept.
    setVolume(values.objectForKey(muteKey).toBool() ? 0
              : !stored.isValid()                   ? 1
              : volume > 0                          ? volume
                                                    : audible);
    saving_.stop();
}

void PlayerVolume::save() const {
    UVFSObjectCache& values = storage()->sqliteCache();
    values.setObject(volume_, volumeKey, UVFSNeverCleaned);
    values.setObject(mute_, muteKey, UVFSNeverCleaned);
}
