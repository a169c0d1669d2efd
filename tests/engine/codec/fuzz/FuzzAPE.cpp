/*
 * Feeds the APE decoder inputs cut from the fuzzer's bytes, with a header whose depth, channels
 * and compression come from the first byte.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"
#include "StreamHeaders.h"

// The first byte chooses depth, channels and compression.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 1)
        return 0;
    const auto prepare = [&](tonvale::KWAudioCodecAPI& table, void* handle) {
        // The byte 13 gives level 2000, 16 bits and two channels. Levels run from 1000 to 5000 and
        // depths from 8 to 24 bits. The lengths agree with each other: eight full frames and a
        // last one of 100 blocks make 73,828 samples.
        const tonvale::KWApeHeader header{.fileVersion = 3990,
                                          .compressionLevel =
                                              static_cast<uint16_t>((data[0] >> 3) % 5 * 1000 + 1000),
                                          .totalFrames = 9,
                                          .blocksPerFrame = 9216,
                                          .finalFrameBlocks = 100,
                                          .totalSamples = 8 * 9216 + 100,
                                          .bitsPerSample = (data[0] % 3 + 1U) * 8,
                                          .channels = (data[0] >> 2 & 1U) + 1,
                                          .sampleRate = 44100};
        table.SetParam(handle, tonvale::codec_param::codecHeader, &header);
    };
    tonvale::fuzz::drive(tonvale::kwGetAPEDecAPI, tonvale::fuzz::cut(data + 1, size - 1), prepare);
    return 0;
}
