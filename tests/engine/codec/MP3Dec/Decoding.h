#pragma once

#include "CodecGetters.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace tonvale::mp3::test {

using Bytes = std::vector<uint8_t>;

// The decoder as the player reaches it.
class Decoder {
public:
    struct Output {
        int32_t result = 0;
        std::vector<int16_t> samples;
        KWAudioFormat format;
    };

    Decoder();
    ~Decoder() { table.Uninit(handle); }
    Decoder(const Decoder&) = delete;

    void give(std::span<const uint8_t> bytes);
    Output take(int32_t capacity = 4608);
    uint32_t bitRate();

    KWAudioCodecAPI table;
    void* handle = nullptr;

private:
    Bytes input_;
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

// In steps of 16 bits, over what both have.
struct Difference {
    double rms = 0;
    int largest = 0;
};
Difference difference(const std::vector<int16_t>& a, const std::vector<int16_t>& b);

// Output rounded to 16 bits can't come closer to exact sound: 2^-15 / sqrt(12) of full scale.
inline constexpr double fullAccuracy = 0.2887;

Bytes readBytes(const std::string& path);
std::vector<int16_t> asSamples(const std::string& bytes);

} // namespace tonvale::mp3::test
