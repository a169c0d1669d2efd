/*
 * Feeds the WMA decoder inputs cut from the fuzzer's bytes, with a header shaped by the first one.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"
#include "StreamHeaders.h"

// The first byte chooses version, channels and size of blocks.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 1)
        return 0;
    const auto prepare = [&](tonvale::KWAudioCodecAPI& table, void* handle) {
        const uint32_t version = data[0] & 3;
        // The byte 0x1E gives tag 0x162, version 3, two channels, blocks of 743 bytes and encoder
        // options 1. Tags 0x162 and 0x163 share version 3. Bit 2 sets both the channel count and
        // the mask, so that the mask has one bit for each channel.
        const tonvale::KWWmaHeader header{.packetSize = 3200,
                                          .streamNumber = 1,
                                          .formatTag = 0x160 + version,
                                          .channels = (data[0] >> 2 & 1U) + 1,
                                          .sampleRate = 44100,
                                          .bitRate = 128000,
                                          .blockAlign = data[0] & 8 ? 743U : 279U,
                                          .bitsPerSample = 16,
                                          .version = std::min(version + 1, 3U),
                                          .channelMask = data[0] & 4 ? 3U : 4U,
                                          .encoderOptions = static_cast<uint32_t>(data[0] >> 4)};
        table.SetParam(handle, tonvale::codec_param::codecHeader, &header);
    };
    tonvale::fuzz::drive(tonvale::kwGetWMADecAPI, tonvale::fuzz::cut(data + 1, size - 1), prepare);
    return 0;
}
