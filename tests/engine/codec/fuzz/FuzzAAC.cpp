/*
 * Feeds the AAC decoder inputs cut from the fuzzer's bytes, after two leading bytes have set it
 * up.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"

// The first byte chooses the stream form, the second the channel count.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 2)
        return 0;
    const auto prepare = [&](tonvale::KWAudioCodecAPI& table, void* handle) {
        constexpr uint32_t streamForm = 0x2020002;
        // Forms run from 0 to 4 and channels from 1 to 8: bytes 7 and 9 give form 2 and two
        // channels.
        const uint32_t form = data[0] % 5, channels = data[1] % 8 + 1;
        table.SetParam(handle, streamForm, &form);
        table.SetParam(handle, tonvale::codec_param::channelCount, &channels);
    };
    tonvale::fuzz::drive(tonvale::kwGetAACDecAPI, tonvale::fuzz::cut(data + 2, size - 2), prepare);
    return 0;
}
