/*
 * Encodes a sine with the opencore-amrnb encoder, 160 samples to a frame, and returns each stored
 * frame on its own.
 */
#include "AmrTone.h"

#include <opencore-amrnb/interf_enc.h>

#include <cmath>
#include <numbers>

namespace tonvale::test {

std::vector<std::vector<uint8_t>> amrTone(int mode, int frames) {
    void* encoder = Encoder_Interface_init(0);
    std::vector<std::vector<uint8_t>> result;
    for (int frame = 0; frame < frames; ++frame) {
        short samples[160];
        // The phase counts from the first frame, so the tone has no jumps; its period is 20
        // samples.
        for (int i = 0; i < 160; ++i)
            samples[i] = static_cast<short>(8000 * std::sin((frame * 160 + i) * 0.1 * std::numbers::pi));
        // Room for the longest frame, then cut to the length that the encoder returns.
        std::vector<uint8_t>& bytes = result.emplace_back(32);
        bytes.resize(static_cast<size_t>(
            Encoder_Interface_Encode(encoder, static_cast<Mode>(mode), samples, bytes.data(), 0)));
    }
    Encoder_Interface_exit(encoder);
    return result;
}

} // namespace tonvale::test
