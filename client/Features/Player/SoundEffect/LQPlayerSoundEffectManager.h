#pragma once

#include "tonvale/CKWAudioEffectManager.h"

#include <QList>

#include <functional>

// Sets the engine's five sound effects. Remembers nothing but whether they are
// on; LQPlayerSoundEffectService knows the settings. Main thread only.
class LQPlayerSoundEffectManager {
public:
    using Query = std::function<tonvale::IKWAudioEffect&(const tonvale::EffectUuid& id)>;

    static LQPlayerSoundEffectManager& sharedInstance();
    explicit LQPlayerSoundEffectManager(const Query& query);

    bool isOpen() const { return open_; }
    void setOpen(bool open);           // all five, even those of strength 0
    void setReverbEffect(qint64 type); // 0: none, 1 to 11: a room
    void
    setEqualizerEffectWithBands(const QList<int>& gains); // ten, in hundredths of a decibel; else nothing
    // Strengths from 0 to 1000; 0 turns that effect off.
    void setBassBoostValue(qint32 value) { setStrength(bassBoost_, value); }
    void setTrebleBoostValue(qint32 value) { setStrength(trebleBoost_, value); }
    void setVirtualizerBoostValue(qint32 value) { setStrength(virtualizer_, value); }

    // The next song begins without the last one's echo.
    void resetBeforePlay();

private:
    using Effect = tonvale::IKWAudioEffect;
    std::array<Effect*, 5> all() const {
        return {&reverb_, &equalizer_, &bassBoost_, &trebleBoost_, &virtualizer_};
    }
    void setStrength(Effect& effect, qint32 value);

    Effect& reverb_;
    Effect& equalizer_;
    Effect& bassBoost_;
    Effect& trebleBoost_;
    Effect& virtualizer_;
    bool open_ = false;
};
