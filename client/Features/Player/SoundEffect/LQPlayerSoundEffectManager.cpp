#include "LQPlayerSoundEffectManager.h"

namespace {

// The engine's forms: 32-bit numbers say which parameter, a 16-bit one is its value.
template <size_t size>
void set(tonvale::IKWAudioEffect& effect, const std::array<int32_t, size>& parameter, qint64 value) {
    const auto number = int16_t(value);
    effect.SetParameters(parameter.data(), sizeof parameter, &number, sizeof number);
}

constexpr std::array reverbPreset{0};
constexpr std::array strength{1};
constexpr int32_t bandLevel = 2;

} // namespace

LQPlayerSoundEffectManager& LQPlayerSoundEffectManager::sharedInstance() {
    static LQPlayerSoundEffectManager manager([](const tonvale::EffectUuid& id) -> Effect& {
        return *tonvale::CKWAudioEffectManager::Instance().QueryAudioEffect(id);
    });
    return manager;
}

// The sound passes the effects in the order in which they are asked for.
LQPlayerSoundEffectManager::LQPlayerSoundEffectManager(const Query& query)
    : reverb_(query(tonvale::REVERB_AUX_UUID_)), equalizer_(query(tonvale::EQUALIZER_UUID_)),
      bassBoost_(query(tonvale::BASSBOOST_UUID_)), trebleBoost_(query(tonvale::TREBLEBOOST_UUID_)),
      virtualizer_(query(tonvale::VIRTUALIZER_UUID_)) {}

void LQPlayerSoundEffectManager::setOpen(bool open) {
    open_ = open;
    for (Effect* effect : all())
        open ? effect->Enable() : effect->Disable();
}

void LQPlayerSoundEffectManager::setReverbEffect(qint64 type) {
    set(reverb_, reverbPreset, type);
    if (open_)
        reverb_.Enable();
}

void LQPlayerSoundEffectManager::setEqualizerEffectWithBands(const QList<int>& gains) {
    constexpr qsizetype bands = 10;
    if (gains.size() != bands)
        return;
    for (int32_t band = 0; band < bands; ++band)
        set(equalizer_, std::array{bandLevel, band}, gains[band]);
    if (open_)
        equalizer_.Enable();
}

void LQPlayerSoundEffectManager::setStrength(Effect& effect, qint32 value) {
    set(effect, strength, value);
    value > 0 && open_ ? effect.Enable() : effect.Disable();
}

void LQPlayerSoundEffectManager::resetBeforePlay() {
    for (Effect* effect : all())
        effect->Reset();
}
