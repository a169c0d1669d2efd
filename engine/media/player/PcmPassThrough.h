#pragma once

#include "KWAudioCodecAPI.h"

namespace tonvale {

// The "decoder" of streams that are PCM already: hands on whole frames.
int32_t kwGetPCMPassThroughAPI(KWAudioCodecAPI* table);

} // namespace tonvale
