#pragma once

#include "DataReader.h"

namespace tonvale {

// Sample frames of sound, without the encoder's delay and padding, as the
// information frame of the MP3 stream at `start` tells; 0 when it doesn't.
[[nodiscard]] int64_t mp3SoundFrames(DataReader& reader, int64_t start, int32_t samplesPerFrame);

} // namespace tonvale
