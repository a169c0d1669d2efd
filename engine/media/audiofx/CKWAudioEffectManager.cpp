/*
 * Holds the process-wide chain of effects and sends the player's samples through it. An effect is
 * made when first queried, appended, and then kept, so pointers copied from the list stay valid
 * after its lock is released. process() works on those copies in a float buffer and rounds back to
 * 16 bits at the end. Watchers of setting changes have a list and a lock of their own.
 */
#include "tonvale/CKWAudioEffectManager.h"

#include "AudioEffect.h"
#include "EffectChain.h"

#include <algorithm>
#include <cmath>

namespace tonvale {

const EffectUuid REVERB_AUX_UUID_ = {0x7e, 0x1b, 0x05, 0xa2, 0x3c, 0x94, 0x4f, 0x0d,
                                     0x8a, 0x61, 0x52, 0xc8, 0x9e, 0x37, 0xd4, 0x01};
const EffectUuid EQUALIZER_UUID_ = {0x7e, 0x1b, 0x05, 0xa2, 0x3c, 0x94, 0x4f, 0x0d,
                                    0x8a, 0x61, 0x52, 0xc8, 0x9e, 0x37, 0xd4, 0x02};
const EffectUuid BASSBOOST_UUID_ = {0x7e, 0x1b, 0x05, 0xa2, 0x3c, 0x94, 0x4f, 0x0d,
                                    0x8a, 0x61, 0x52, 0xc8, 0x9e, 0x37, 0xd4, 0x03};
const EffectUuid TREBLEBOOST_UUID_ = {0x7e, 0x1b, 0x05, 0xa2, 0x3c, 0x94, 0x4f, 0x0d,
                                      0x8a, 0x61, 0x52, 0xc8, 0x9e, 0x37, 0xd4, 0x04};
const EffectUuid VIRTUALIZER_UUID_ = {0x7e, 0x1b, 0x05, 0xa2, 0x3c, 0x94, 0x4f, 0x0d,
                                      0x8a, 0x61, 0x52, 0xc8, 0x9e, 0x37, 0xd4, 0x05};

struct CKWAudioEffectManager::Private {
    struct Entry {
        EffectUuid id;
        std::unique_ptr<AudioEffect> effect;
    };
    std::mutex mutex;
    std::vector<Entry> chain;

    std::mutex processing; // held as long as the sound takes; the client's thread never asks for it
    std::vector<float> work;

    // Copies the pointers so that callers can work without holding `mutex`. The vector may grow
    // meanwhile: that moves the entries, not the effects they own.
    std::vector<AudioEffect*> effects() {
        std::lock_guard lock(mutex);
        std::vector<AudioEffect*> effects;
        for (const Entry& entry : chain)
            effects.push_back(entry.effect.get());
        return effects;
    }
};

namespace {

struct Watches {
    std::mutex mutex;
    std::vector<const EffectChain::Watch*> list;
};

// Never destroyed, so that a Watch that goes away during static destruction still finds the list
// and its mutex.
Watches& watches() {
    static auto* const instance = new Watches;
    return *instance;
}

} // namespace

CKWAudioEffectManager::CKWAudioEffectManager() : d(std::make_unique<Private>()) {}

CKWAudioEffectManager::~CKWAudioEffectManager() = default;

CKWAudioEffectManager& CKWAudioEffectManager::Instance() {
    // Never destroyed: a player may still run while the process ends.
    static auto* const instance = new CKWAudioEffectManager;
    return *instance;
}

IKWAudioEffect* CKWAudioEffectManager::QueryAudioEffect(const EffectUuid& id) {
    struct Maker {
        const EffectUuid& id;
        std::unique_ptr<AudioEffect> (*make)();
    };
    static constexpr Maker makers[] = {{REVERB_AUX_UUID_, makeReverb},
                                       {EQUALIZER_UUID_, makeEqualizer},
                                       {BASSBOOST_UUID_, makeBassBoost},
                                       {TREBLEBOOST_UUID_, makeTrebleBoost},
                                       {VIRTUALIZER_UUID_, makeVirtualizer}};
    // Held across both search and creation, or two threads asking for the same id could each add
    // an effect.
    std::lock_guard lock(d->mutex);
    const auto known = std::ranges::find(d->chain, id, &Private::Entry::id);
    if (known != d->chain.end())
        return known->effect.get();
    // An id that isn't in the table yields null and leaves the chain as it was.
    for (const Maker& maker : makers) {
        if (maker.id == id)
            return d->chain.emplace_back(id, maker.make()).effect.get();
    }
    return nullptr;
}

void EffectChain::process(std::vector<int16_t>& samples, uint32_t sampleRate) {
    auto& manager = *CKWAudioEffectManager::Instance().d;
    const auto effects = manager.effects();
    // An effect may still be switched off after this check; its process() looks again and then
    // leaves the samples alone.
    if (std::ranges::none_of(effects, &AudioEffect::isAudible))
        return;
    std::lock_guard lock(manager.processing);
    // The floats keep 16-bit units, and the buffer keeps its capacity from block to block.
    manager.work.assign(samples.begin(), samples.end());
    for (AudioEffect* effect : effects)
        effect->process(manager.work, float(sampleRate));
    // The cast can't overflow: an active effect ends in a limiter that clamps to 32767 either way,
    // and samples no effect touched came from 16 bits.
    std::ranges::transform(manager.work, samples.begin(),
                           [](float sample) { return int16_t(std::lrintf(sample)); });
}

// Only marks the effects; the delay lines are emptied on the sound thread, at the next process()
// of each audible effect.
void EffectChain::restart() {
    for (AudioEffect* effect : CKWAudioEffectManager::Instance().d->effects())
        effect->Reset();
}

void EffectChain::goOn() {
    for (AudioEffect* effect : CKWAudioEffectManager::Instance().d->effects())
        effect->withdrawReset();
}

// The mutex is held during the callbacks, so a callback must not create or destroy a Watch: that
// would lock it a second time.
void EffectChain::reportChange() {
    std::lock_guard lock(watches().mutex);
    for (const Watch* watch : watches().list)
        watch->onChange_();
}

EffectChain::Watch::Watch(std::function<void()> onChange) : onChange_(std::move(onChange)) {
    std::lock_guard lock(watches().mutex);
    watches().list.push_back(this);
}

// Waits for a report in progress. Once this is through, the callback isn't called again, and what
// it refers to may go.
EffectChain::Watch::~Watch() {
    std::lock_guard lock(watches().mutex);
    std::erase(watches().list, this);
}

} // namespace tonvale
