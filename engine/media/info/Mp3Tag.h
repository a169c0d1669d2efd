#pragma once

#include "DataReader.h"

namespace tonvale {

// What an encoder tells of an MP3 stream in a silent first frame.
struct Mp3Tag {
    enum class Rate { unknown, constant, variable };
    Rate rate = Rate::unknown;
    int64_t allFrames = 0;   // sample frames that come out of the decoder, 0: not told
    int64_t soundFrames = 0; // those without the encoder's delay and padding, 0: not told
    int64_t bytes = 0;       // of the stream, this frame included, 0: not told

    // False when the stream, which starts there and has so many bytes (-1: unknown), was
    // cut or joined with others since, or when no bit rate leads to so many.
    bool fits(DataReader& reader, int64_t start, int64_t streamBytes, int64_t samplesPerFrame) const;
};

[[nodiscard]] Mp3Tag readMp3Tag(DataReader& reader, int64_t start, int64_t samplesPerFrame);

} // namespace tonvale
