#pragma once

#include "SoundDecoder.h"

#include <span>
#include <string>

namespace tonvale::mp3::test {

using namespace ::tonvale::test;

// The decoder as the player reaches it.
class Decoder : public SoundDecoder {
public:
    Decoder() : SoundDecoder(kwGetMP3DecAPI) {}
    Output take(int32_t capacity = 4608) { return SoundDecoder::take(capacity); }
};

struct Sound {
    std::vector<int16_t> samples;
    std::vector<int32_t> failures;
};
// All sound of a stream, given in pieces of so many bytes.
Sound decodeAll(std::span<const uint8_t> stream, size_t piece = SIZE_MAX);

// The same from a packaged decoder, in floating point.
enum class Oracle { ffmpeg, mpg123 };
std::vector<int16_t> decodeWithOracle(const std::string& path, Oracle oracle);

// Output rounded to 16 bits can't come closer to exact sound: 2^-15 / sqrt(12) of full scale.
inline constexpr double fullAccuracy = 0.2887;

} // namespace tonvale::mp3::test
