#pragma once

#include "DataReader.h"

namespace tonvale {

// What an encoder tells of an MP3 stream in a silent first frame.
struct Mp3Tag {
    enum class Rate { unknown, constant, variable };
    Rate rate = Rate::unknown;
    int64_t soundFrames = 0; // sample frames without the encoder's delay and padding, 0: not told
};

[[nodiscard]] Mp3Tag readMp3Tag(DataReader& reader, int64_t start, int32_t samplesPerFrame);

} // namespace tonvale
