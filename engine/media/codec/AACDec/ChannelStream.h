#pragma once

#include "BandTables.h"
#include "BitReader.h"
#include "StreamParameters.h"

#include <array>
#include <cstdint>

// What the bits of one channel element say, in the terms of ISO/IEC 14496-3, 4.4.2.7.
namespace tonvale::aac {

enum class WindowSequence : uint8_t { onlyLong, longStart, eightShort, longStop };

struct IcsInfo {
    WindowSequence sequence = WindowSequence::onlyLong;
    uint8_t windowShape = 0; // 0 sine, 1 Kaiser-Bessel derived
    int bands = 0;           // coded scale-factor bands of each window
    int groups = 1;
    std::array<uint8_t, 8> groupLength{1}; // windows

    bool predictionPresent = false;
    int predictorResetGroup = 0; // 0: none
    std::array<bool, 41> predictionUsed{};

    bool isShort() const { return sequence == WindowSequence::eightShort; }
};

// Calls visit(index, band, start, end) for each band of each window, in the order
// of the stream. `index` counts the bands of all groups, as the arrays below do;
// start and end are places in the spectrum.
template <class Visit>
void forEachBand(const IcsInfo& ics, const BandTable& table, Visit visit) {
    const auto edges = ics.isShort() ? table.shortEdges : table.longEdges;
    int index = 0;
    size_t groupStart = 0;
    for (int group = 0; group < ics.groups; ++group) {
        const size_t groupEnd = groupStart + ics.groupLength[group] * size_t{128};
        for (int band = 0; band < ics.bands; ++band, ++index)
            for (size_t window = groupStart; window < groupEnd; window += 128)
                visit(index, band, window + edges[band], window + edges[band + 1]);
        groupStart = groupEnd;
    }
}

namespace codebook {
inline constexpr int zero = 0;
inline constexpr int escape = 11;
inline constexpr int reserved = 12;
inline constexpr int noise = 13;
inline constexpr int intensityOutOfPhase = 14;
inline constexpr int intensityInPhase = 15;
} // namespace codebook

constexpr bool isIntensity(int book) {
    return book >= codebook::intensityOutOfPhase;
}

struct LtpData {
    static constexpr int maxBands = 40;
    bool present = false;
    int lag = 0;         // samples, up to 2,048
    int coefficient = 0; // index
    std::array<bool, maxBands> used{};
};

struct TnsFilter {
    int length = 0; // bands
    int order = 0;
    bool downwards = false;
    bool compressed = false;
    std::array<uint8_t, 31> codes{};
};

struct TnsWindow {
    int filters = 0;
    int resolution = 3; // bits
    std::array<TnsFilter, 3> filter;
};

struct PulseData {
    int count = 0;
    int startBand = 0;
    std::array<uint8_t, 4> offset{};
    std::array<uint8_t, 4> amplitude{};
};

struct ChannelStream {
    static constexpr size_t maxBands = 120; // of all window groups

    IcsInfo ics;
    LtpData ltp;
    std::array<uint8_t, maxBands> codebooks{};
    // The scale factor, intensity position or noise energy, by the codebook.
    std::array<int16_t, maxBands> scales{};
    PulseData pulse;
    bool tnsPresent = false;
    std::array<TnsWindow, 8> tns;

    // The values of 4.6.2 (|q|^(4/3) × 2^((scale - 100) / 4)) times spectrumUnit;
    // eight short windows follow each other, 128 values each.
    alignas(32) std::array<float, frameLength> spectrum{};
};

inline constexpr float spectrumUnit = 32;

struct ChannelElement {
    int channels = 1;
    bool commonWindow = false;
    int msMode = 0; // 0 none, 1 where msUsed, 2 everywhere
    std::array<bool, ChannelStream::maxBands> msUsed{};
    std::array<ChannelStream, 2> channel;

    bool midSide(int index) const { return msMode == 2 || (msMode == 1 && msUsed[index]); }
};

// What the meaning of a channel's bits depends on.
struct ChannelSyntax {
    const BandTable& bands;
    int objectType;
    int gainOffset; // added to each global gain
};

// Both read what follows the element's instance tag; false: the frame is damaged.
[[nodiscard]] bool readSingleChannel(BitReader& reader, const ChannelSyntax& syntax, ChannelElement& element);
[[nodiscard]] bool readChannelPair(BitReader& reader, const ChannelSyntax& syntax, ChannelElement& element);

} // namespace tonvale::aac
