/*
 * Feeds the ALAC decoder inputs cut from the fuzzer's bytes, with a header built from the first
 * one.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"
#include "StreamHeaders.h"

// The first byte chooses depth and channels.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 1)
        return 0;
    const auto prepare = [&](tonvale::KWAudioCodecAPI& table, void* handle) {
        // Bit 0 is the depth, bits 1 to 3 the channels less one: 0x03 means 24 bits and stereo.
        const uint8_t depth = data[0] & 1 ? 24 : 16, channels = (data[0] >> 1 & 7) + 1;
        const uint8_t cookie[24] = {0, 0, 16, 0, 0, depth, 40, 10, 14, channels, 0,    255,
                                    0, 0, 0,  0, 0, 0,     0,  0,  0,  0,        0xac, 0x44};
        tonvale::KWAlacHeader header;
        // The header only points to the cookie, which lives until prepare returns.
        header.cookie = cookie;
        header.cookieSize = sizeof cookie;
        header.channelsPerFrame = channels;
        header.bitsPerChannel = depth;
        table.SetParam(handle, tonvale::codec_param::codecHeader, &header);
    };
    tonvale::fuzz::drive(tonvale::kwGetALACDecAPI, tonvale::fuzz::cut(data + 1, size - 1), prepare);
    return 0;
}
