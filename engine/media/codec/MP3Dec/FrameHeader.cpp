/*
 * Turns the four bytes of a frame header into its fields and derives the frame's length from them.
 * The bit rate index 0 means free format: length and rate then stay 0, the caller has to find the
 * length by other means, and freeFormatBitRate turns it back into a rate.
 */
#include "FrameHeader.h"

#include "Crc16.h"

namespace tonvale::mp3 {
namespace {

constexpr uint32_t sampleRates[9] = {44100, 48000, 32000, 22050, 24000, 16000, 11025, 12000, 8000};

// kbit/s by [low sampling frequency][layer - 1][index].
constexpr uint16_t bitRates[2][3][15] = {
    {{0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
     {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
     {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320}},
    {{0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}}};

// A frame of layers II and III holds samples / 8 bytes for every bit a sample.
uint32_t bytesPerBitRate(const FrameHeader& header) {
    // 1152 samples make 144 bytes, 576 make 72.
    return header.layer == 3 && header.isLowSamplingFrequency() ? 72 : 144;
}

} // namespace

// Needs four readable bytes and doesn't look at the sync bits itself; isSyncWord does that.
std::optional<FrameHeader> kwMP3DecHeaderinfo(const uint8_t* data) {
    const int version = data[1] >> 3 & 3, layer = data[1] >> 1 & 3;
    const int bitRate = data[2] >> 4, sampleRate = data[2] >> 2 & 3;
    // Besides the reserved version, this keeps out the indexes that have no entry in the rate
    // tables.
    if (version == 1 || bitRate == 15 || sampleRate == 3)
        return std::nullopt;

    FrameHeader header;
    header.version = version == 3 ? Version::mpeg1 : version == 2 ? Version::mpeg2 : Version::mpeg25;
    header.layer = layer == 0 ? 3 : 4 - layer; // the reserved value is read as layer III
    header.hasCrc = !(data[1] & 1);
    // Three rates for each version: MPEG-2 with index 2 gives 1 * 3 + 2 = 5, which is 16000 Hz.
    header.sampleRateIndex = static_cast<int>(header.version) * 3 + sampleRate;
    header.sampleRate = sampleRates[header.sampleRateIndex];
    header.padding = data[2] >> 1 & 1;
    header.jointStereo = data[3] >> 6 == 1;
    header.modeExtension = data[3] >> 4 & 3;
    header.channels = data[3] >> 6 == 3 ? 1 : 2;
    if (header.hasCrc)
        header.headerCrc = crc16(data + 2, 16);

    const uint32_t kilobits = bitRates[header.isLowSamplingFrequency()][header.layer - 1][bitRate];
    header.bitRate = kilobits * 1000;
    header.isFreeFormat = kilobits == 0;
    // The division has to round down before the padding is added: layer III with 128 kbit/s at
    // 44100 Hz gives 417 bytes, or 418 when padded.
    if (kilobits > 0)
        header.frameLength =
            header.layer == 1 ? 4 * (12000 * kilobits / header.sampleRate + header.padding)
                              : bytesPerBitRate(header) * header.bitRate / header.sampleRate + header.padding;
    return header;
}

uint32_t freeFormatBitRate(const FrameHeader& header, size_t frameLength) {
    const auto bytes = static_cast<uint32_t>(frameLength);
    if (header.layer == 1)
        return (bytes - 4 * header.padding + 4) * header.sampleRate / 48;
    // The length was rounded down, so one more byte gives the upper end of the possible rates: 417
    // bytes at 44100 Hz give 128012, where 417 alone would give 127706, less than the real 128000.
    return (bytes - header.padding + 1) * header.sampleRate / bytesPerBitRate(header);
}

} // namespace tonvale::mp3
