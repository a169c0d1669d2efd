/*
 * Joins a frame's main data to bytes kept from earlier frames and decodes it granule by granule.
 * Each channel yields scale factors, then spectral lines; joint stereo is resolved once both
 * spectra are there, and the hybrid filter bank turns them into sub-band samples. The reservoir,
 * overlaps and scale factors live on between calls, so frames have to come in stream order.
 */
#include "LayerIII.h"

#include "ScaleFactorBands.h"
#include "SpectralLines.h"
#include "Stereo.h"

#include <algorithm>
#include <cstring>

namespace tonvale::mp3 {

bool LayerIII::decode(const FrameHeader& header, std::span<const uint8_t> frame, SubbandFrame& out) {
    const size_t sideStart = header.headerLength(), mainStart = sideStart + sideInfoLength(header);
    if (frame.size() < mainStart) {
        forgetMainData();
        return false;
    }
    SideInfo side = readSideInfo(BitReader(frame.subspan(sideStart, mainStart - sideStart)), header);
    const auto mainData = frame.subspan(mainStart);
    // Also keeps the copy below within the reservoir, and the subtraction for an incomplete frame
    // from wrapping below zero.
    if (side.mainDataBegin + mainData.size() > reservoirSize) {
        forgetMainData();
        return false;
    }

    // A frame that refers to bytes that never came still brings some for the next.
    const bool complete = side.mainDataBegin <= kept_;
    const size_t used = complete ? side.mainDataBegin : std::min(kept_, reservoirSize - mainData.size());
    // The last `used` bytes go to the front, and the two places may overlap. With 700 kept, 200
    // referred to and 300 new, bytes 500 to 699 move down and kept_ becomes 500.
    std::memmove(reservoir_.data(), reservoir_.data() + kept_ - used, used);
    std::ranges::copy(mainData, reservoir_.begin() + static_cast<ptrdiff_t>(used));
    kept_ = used + mainData.size();
    if (!complete)
        return false;

    BitReader bits(std::span<const uint8_t>(reservoir_).first(kept_));
    out.slots = header.slots();
    for (int granule = 0; granule * linesPerBand < out.slots; ++granule) {
        if (!decodeGranule(header, bits, side, granule, out))
            return false;
    }
    return true;
}

bool LayerIII::decodeGranule(const FrameHeader& header, BitReader& bits, SideInfo& side, int granule,
                             SubbandFrame& out) {
    Spectrum spectrum[2];
    int bands[2] = {};
    GranuleInfo(&info)[2] = side.granule[granule];
    const bool joint = header.jointStereo && header.modeExtension != 0;
    // Stereo works on both spectra with the second channel's layout, so their blocks have to
    // match.
    if (joint && !info[0].sameBlocks(info[1]))
        return false;

    for (int channel = 0; channel < header.channels; ++channel) {
        GranuleInfo& part = info[channel];
        ScaleFactors& factors = scaleFactors_[channel];
        const size_t end = bits.position() + part.part23Length;
        if (end > bits.size() || 2 * part.bigValues > lineCount)
            return false;
        // Has to come before the lines: at low sampling frequencies this sets part.preflag. The
        // first granule shares nothing and reads all its factors; the second may leave some of the
        // first's in place.
        if (header.isLowSamplingFrequency())
            readLowScaleFactors(bits, part, channel == 1 && isIntensity(header), factors);
        else
            readScaleFactors(bits, part, granule ? side.sharedScaleFactors[channel] : 0, factors);
        if (bits.position() > end)
            return false;
        const BandLayout& layout = bandLayout(header.sampleRateIndex, part.blockType, part.mixed);
        const auto read = readSpectralLines(bits, end, part, factors, layout,
                                            isMidSide(header) ? midSideGain : 0, spectrum[channel]);
        if (!read)
            return false;
        bands[channel] = *read;
        // The next channel starts where the stated length ends, wherever the reading of lines
        // stopped.
        bits = BitReader(std::span<const uint8_t>(reservoir_).first(kept_), end);
    }

    if (joint) {
        decodeStereo(header, info[1], scaleFactors_[1],
                     bandLayout(header.sampleRateIndex, info[1].blockType, info[1].mixed), spectrum);
        bands[0] = bands[1] = std::max(bands[0], bands[1]);
    }
    for (int channel = 0; channel < header.channels; ++channel)
        filterBank().hybrid(spectrum[channel], {info[channel].blockType, info[channel].mixed, bands[channel]},
                            overlap_[channel], &out.sample[channel][0][granule * linesPerBand]);
    return true;
}

} // namespace tonvale::mp3
