/*
 * Adds a view in 16-bit samples to the codec driver, which supplies the handle and function table
 * that get and set use.
 */
#pragma once

#include "CodecDriver.h"
#include "Samples.h"

namespace tonvale::test {

// A decoder of 16-bit sound.
class SoundDecoder : public CodecDriver {
public:
    struct Output {
        int32_t result = 0;
        std::vector<int16_t> samples;
        KWAudioFormat format;
    };

    using CodecDriver::CodecDriver;
    Output take(int32_t capacity = 1 << 16);
    std::vector<int16_t> decode(const std::vector<Bytes>& inputs); // as CodecDriver's

    uint32_t get(uint32_t id);
    // Unlike get it returns the decoder's code and doesn't throw.
    int32_t set(uint32_t id, uint32_t value) { return table.SetParam(handle, id, &value); }
};

} // namespace tonvale::test
