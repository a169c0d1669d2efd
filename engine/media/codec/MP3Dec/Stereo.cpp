#include "Stereo.h"

#include "TableMath.h"

#include <array>

namespace tonvale::mp3 {
namespace {

constexpr int factorBits = 30; // up to the square root of 2

struct Ratio {
    double left, right;
};

// MPEG-1, by position: the standard's tan(position * pi / 12) : 1, both adding up to 1.
constexpr auto is_table = [] {
    std::array<Ratio, 7> ratios{};
    for (int i = 0; i < 7; ++i) {
        const double left = sine(i * pi / 12), right = cosine(i * pi / 12);
        ratios[i] = {left / (left + right), right / (left + right)};
    }
    return ratios;
}();

// Low sampling frequencies, by the lowest bit of the scale-factor selection and by
// position: one side is turned down in steps of 1.5 or 3 dB.
constexpr auto is_lsf_table = [] {
    std::array<std::array<Ratio, 32>, 2> ratios{};
    const double step[2] = {squareRoot(squareRoot(0.5)), squareRoot(0.5)};
    for (int scale = 0; scale < 2; ++scale) {
        double level = 1;
        for (int i = 0; i < 32; ++i) {
            if (i % 2)
                level *= step[scale];
            ratios[scale][i] = i % 2 ? Ratio{level, 1} : Ratio{1, level};
        }
    }
    return ratios;
}();

int32_t scaled(int32_t line, int32_t factor) {
    return static_cast<int32_t>((int64_t{line} * factor + (int64_t{1} << (factorBits - 1))) >> factorBits);
}

struct Lines {
    int32_t &left, &right;
};

void midSide(Lines lines) {
    const int32_t mid = lines.left, side = lines.right;
    lines.left = mid + side;
    lines.right = mid - side;
}

// Which bands the right channel leaves to the left: the silent ones above its last line.
std::array<bool, ScaleFactors::maxBands> sharedBands(const BandLayout& layout, Spectrum& right) {
    std::array<bool, ScaleFactors::maxBands> shared{};
    bool silent[3] = {true, true, true}; // up to here, by window
    for (int index = static_cast<int>(layout.bands.size()) - 1; index >= 0; --index) {
        const auto& band = layout.bands[index];
        bool empty = true;
        for (int i = 0; i < band.width; ++i)
            empty = empty && *layout.line(right, band.start + i) == 0;
        if (band.window >= 0) {
            silent[band.window] = silent[band.window] && empty;
            shared[index] = silent[band.window];
        } else {
            shared[index] = silent[0] && silent[1] && silent[2] && empty;
            silent[0] = shared[index];
        }
    }
    return shared;
}

} // namespace

void decodeStereo(const FrameHeader& header, const GranuleInfo& right, const ScaleFactors& rightFactors,
                  const BandLayout& layout, Spectrum (&spectrum)[2]) {
    if (!isIntensity(header)) {
        for (int i = 0; i < linesPerBand; ++i) {
            for (int band = 0; band < bandCount; ++band)
                midSide({spectrum[0].line[i][band], spectrum[1].line[i][band]});
        }
        return;
    }

    const auto shared = sharedBands(layout, spectrum[1]);
    const int count = static_cast<int>(layout.bands.size());
    // Intensity-coded lines don't take part in mid/side, which has turned them down.
    const double level = isMidSide(header) ? squareRoot(2) : 1;
    for (int index = 0; index < count; ++index) {
        const auto& band = layout.bands[index];
        // The topmost band has no position of its own and takes the one below. Where that
        // band is none of intensity stereo, its number is a scale factor: both sides are alike.
        const int windows = band.window < 0 ? 1 : 3;
        const bool low = header.isLowSamplingFrequency();
        const int source = index >= count - windows ? index - windows : index;
        const int position = shared[source] ? rightFactors.value[source] : low ? 0 : 3;
        const bool intensity =
            shared[index] && (low ? position != rightFactors.illegal[source] : position < 7);
        if (!intensity && !isMidSide(header))
            continue;
        const Ratio ratio = !intensity ? Ratio{}
                            : low      ? is_lsf_table[right.scaleFactorCompress & 1][position]
                                       : is_table[position];
        const int32_t toLeft = fixedPoint(ratio.left * level, factorBits);
        const int32_t toRight = fixedPoint(ratio.right * level, factorBits);
        for (int i = band.start; i < band.start + band.width; ++i) {
            const Lines lines{*layout.line(spectrum[0], i), *layout.line(spectrum[1], i)};
            if (intensity) {
                lines.right = scaled(lines.left, toRight);
                lines.left = scaled(lines.left, toLeft);
            } else {
                midSide(lines);
            }
        }
    }
}

} // namespace tonvale::mp3
