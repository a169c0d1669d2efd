#pragma once

#include "KWBuffer.h"

namespace tonvale {

// Takes from `given` what `own` does not know, or knows as something odd.
inline void completeFormat(KWAudioFormat& own, const KWAudioFormat& given) {
    if (own.channels != 1 && own.channels != 2)
        own.channels = given.channels;
    if (own.sampleRate < 8000 || own.sampleRate > 48000)
        own.sampleRate = given.sampleRate;
}

} // namespace tonvale
