/*
 * Feeds the FLAC decoder inputs cut from the fuzzer's bytes, with a header whose depth and
 * channels come from the first one.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"
#include "StreamHeaders.h"

// The first byte chooses depth and channels.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 1)
        return 0;
    const auto prepare = [&](tonvale::KWAudioCodecAPI& table, void* handle) {
        // The low three bits are the channels less one and bit 3 the depth: 0x09 means two
        // channels of 24 bits.
        const tonvale::KWFlacHeader header{.minBlockSize = 16,
                                           .maxBlockSize = 65535,
                                           .sampleRate = 44100,
                                           .channels = (data[0] & 7U) + 1,
                                           .bitsPerSample = data[0] & 8 ? 24U : 16U};
        table.SetParam(handle, tonvale::codec_param::codecHeader, &header);
    };
    tonvale::fuzz::drive(tonvale::kwGetFLACDecAPI, tonvale::fuzz::cut(data + 1, size - 1), prepare);
    return 0;
}
