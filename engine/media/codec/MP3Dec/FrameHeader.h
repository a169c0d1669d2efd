#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

namespace tonvale::mp3 {

enum class Version : uint8_t { mpeg1, mpeg2, mpeg25 };

struct FrameHeader {
    static constexpr size_t bytes = 4;

    Version version = Version::mpeg1;
    int layer = 0; // 1 to 3; 0: no frame yet
    bool hasCrc = false;
    uint32_t bitRate = 0; // bits per second; 0: free format, not measured yet
    bool isFreeFormat = false;
    uint32_t sampleRate = 0; // Hz
    int sampleRateIndex = 0; // 0 to 8, in the order of the versions
    bool jointStereo = false;
    int modeExtension = 0;
    uint32_t padding = 0; // slots: four bytes in layer I, else one
    int channels = 0;
    uint16_t headerCrc = 0; // over the part of the header that the check covers
    size_t frameLength = 0; // bytes; 0 for free format until measured

    size_t headerLength() const { return hasCrc ? bytes + 2 : bytes; }
    bool isLowSamplingFrequency() const { return version != Version::mpeg1; }
    int slots() const { return layer == 1 ? 12 : layer == 3 && isLowSamplingFrequency() ? 18 : 36; }

    // What never changes between the frames of one stream. The number of channels may.
    bool continues(const FrameHeader& earlier) const {
        return layer == earlier.layer && sampleRate == earlier.sampleRate;
    }
};

// A byte pair that may begin a frame.
inline bool isSyncWord(const uint8_t* data) {
    return data[0] == 0xff && data[1] >= 0xe0;
}

// Parses the four bytes at a sync word; nothing when they cannot be a header.
std::optional<FrameHeader> kwMP3DecHeaderinfo(const uint8_t* data);

// The bit rate of a free-format frame of that many bytes.
uint32_t freeFormatBitRate(const FrameHeader& header, size_t frameLength);

} // namespace tonvale::mp3
