#pragma once

#include "tonvale/Export.h"

#include <array>
#include <cstdint>
#include <memory>

namespace tonvale {

using EffectUuid = std::array<uint8_t, 16>;

TONVALE_EXPORT extern const EffectUuid REVERB_AUX_UUID_;
TONVALE_EXPORT extern const EffectUuid EQUALIZER_UUID_;
TONVALE_EXPORT extern const EffectUuid BASSBOOST_UUID_;
TONVALE_EXPORT extern const EffectUuid TREBLEBOOST_UUID_;
TONVALE_EXPORT extern const EffectUuid VIRTUALIZER_UUID_;

// One sound effect. Calls come from the main thread while the player uses it on
// another; each call takes effect as a whole.
class TONVALE_EXPORT IKWAudioEffect {
public:
    virtual ~IKWAudioEffect() = default;
    virtual int32_t Enable() = 0;
    virtual int32_t Disable() = 0;
    // Forgets the sound so far, keeps the parameters. Before a song that follows the last
    // one without a gap it does nothing: the sound goes on.
    virtual int32_t Reset() = 0;
    // Reverb: parameter int32 0, value int16 preset 0..11. Equaliser: int32 2 and int32 band 0..9, value
    // int16 hundredths of a decibel. Bass, treble, virtualiser: int32 1, value int16 strength 0..1000. Else
    // -6.
    virtual int32_t SetParameters(const void* parameter, uint32_t parameterSize, const void* value,
                                  uint32_t valueSize) = 0;
};

// The process's effects, in the order in which they were first asked for.
class TONVALE_EXPORT CKWAudioEffectManager {
public:
    static CKWAudioEffectManager& Instance();
    // Owned by the manager and valid as long as the process; null for an unknown id.
    IKWAudioEffect* QueryAudioEffect(const EffectUuid& id);

private:
    CKWAudioEffectManager();
    ~CKWAudioEffectManager();
    struct Private;
    std::unique_ptr<Private> d;
    friend class EffectChain; // the way of the player
};

} // namespace tonvale
