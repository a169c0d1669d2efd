/*
 * Reads the description of the stereo image and turns it into envelopes of 20 bands each. read
 * only stores what a block says, as differences; takeEnvelopes later adds them up, converts them
 * to 20 bands and settles where each envelope ends. Modes and last values persist, so a block may
 * leave out its header and a frame may come without a block.
 */
#include "PsParameters.h"

#include "SbrCodebooks.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

constexpr int highestMode = 5;

// The output holds raw differences until addDeltas replaces them by values.
void readDeltas(BitReader& reader, bool time, int count, SbrCodebook timeBook, SbrCodebook frequencyBook,
                std::span<int8_t> output) {
    for (int i = 0; i < count; ++i)
        output[i] = static_cast<int8_t>(readSymbol(reader, time ? timeBook : frequencyBook));
}

// Each of the 20 bands from its weighted share of the 34.
std::array<int8_t, psBands> map34indexto20(std::span<const int8_t> x) {
    // Computed as int, and the divisions round towards zero: shares of -1 and 0 give -2 / 3 = 0,
    // while 3 and 0 give 2. Averages never leave the range of their inputs, so they fit int8_t
    // again.
    const std::array<int, psBands> bands{(2 * x[0] + x[1]) / 3,
                                         (x[1] + 2 * x[2]) / 3,
                                         (2 * x[3] + x[4]) / 3,
                                         (x[4] + 2 * x[5]) / 3,
                                         (x[6] + x[7]) / 2,
                                         (x[8] + x[9]) / 2,
                                         x[10],
                                         x[11],
                                         (x[12] + x[13]) / 2,
                                         (x[14] + x[15]) / 2,
                                         x[16],
                                         x[17],
                                         x[18],
                                         x[19],
                                         (x[20] + x[21]) / 2,
                                         (x[22] + x[23]) / 2,
                                         (x[24] + x[25]) / 2,
                                         (x[26] + x[27]) / 2,
                                         (x[28] + x[29] + x[30] + x[31]) / 4,
                                         (x[32] + x[33]) / 2};
    std::array<int8_t, psBands> result;
    std::ranges::copy(bands, result.begin());
    return result;
}

} // namespace

int PsParameters::Parameter::count() const {
    static constexpr int counts[] = {10, 20, 34};
    // Modes 3 to 5 repeat the band counts of 0 to 2; mode 4 has 20 bands.
    return counts[mode % 3];
}

// A disabled parameter keeps its old mode but loses its values, so later time differences start
// from zero.
void PsParameters::Parameter::readHeader(BitReader& reader) {
    enabled = reader.flag();
    if (enabled)
        mode = static_cast<int>(reader.read(3));
    else
        previous.fill(0);
}

// Works in place, so it must run once per envelope and in order: time differences refer to the
// envelope before, frequency differences to the band below, with 0 below the first. Frequency
// differences 1, 0, -2 give 1, 1, -1. Limiting happens at each band, so the next one builds on the
// limited value.
void PsParameters::Parameter::addDeltas(int envelope, int lowest, int highest) {
    Values& current = values[envelope];
    if (!enabled) {
        current.fill(0);
    } else {
        // Ten-band values are stored spread over 20, so band i finds its predecessor at 2 * i. The
        // spreading below runs from the top down, because each value must be read before its place
        // is overwritten.
        const int stride = count() == 10 ? 2 : 1;
        int below = 0;
        for (int i = 0; i < count(); ++i) {
            const int reference = timeDelta[envelope] ? previous[i * stride] : below;
            below = std::clamp(reference + current[i], lowest, highest);
            current[i] = static_cast<int8_t>(below);
        }
        if (stride == 2)
            for (int i = psBands - 1; i >= 0; --i)
                current[i] = current[i / 2];
    }
    previous = current;
}

std::array<int8_t, psBands> PsParameters::Parameter::bands(const Values& source) const {
    if (count() == maxValues)
        return map34indexto20(source);
    std::array<int8_t, psBands> result;
    std::copy_n(source.begin(), psBands, result.begin());
    return result;
}

bool PsParameters::read(BitReader& reader) {
    const bool header = reader.flag();
    if (header) {
        iid_.readHeader(reader);
        icc_.readHeader(reader);
        extension_ = reader.flag();
    }
    // Checked before anything that depends on the mode is read. A refused mode stays stored, so
    // blocks without a header are refused too until a valid mode arrives.
    if (iid_.mode > highestMode || icc_.mode > highestMode)
        return false;

    static constexpr int envelopeCounts[2][4] = {{0, 1, 2, 4}, {1, 2, 3, 4}};
    variable_ = reader.flag();
    // Fixed spacing allows for no envelope at all, which keeps the last image; variable spacing
    // has at least one.
    sent_ = envelopeCounts[variable_][reader.read(2)];
    if (variable_)
        for (int i = 0; i < sent_; ++i)
            ends_[i] = static_cast<int>(reader.read(5)) + 1;
    if (iid_.enabled) {
        for (int i = 0; i < sent_; ++i) {
            iid_.timeDelta[i] = reader.flag();
            readDeltas(reader, iid_.timeDelta[i], iid_.count(), fineIid() ? iidFineTimeBook : iidTimeBook,
                       fineIid() ? iidFineFrequencyBook : iidFrequencyBook, iid_.values[i]);
        }
    }
    if (icc_.enabled) {
        for (int i = 0; i < sent_; ++i) {
            icc_.timeDelta[i] = reader.flag();
            readDeltas(reader, icc_.timeDelta[i], icc_.count(), iccTimeBook, iccFrequencyBook,
                       icc_.values[i]);
        }
    }
    if (extension_) { // phase differences, which the 20-band configuration leaves out
        // A length of 15 is continued by eight more bits: 15 followed by 10 skips 25 bytes.
        size_t bytes = reader.read(4);
        if (bytes == 15)
            bytes += reader.read(8);
        reader.skip(8 * bytes);
    }
    // Set only once the whole block has been read; the differences wait for takeEnvelopes.
    arrived_ = true;
    return header;
}

std::span<const PsParameters::Envelope> PsParameters::takeEnvelopes() {
    int count = arrived_ ? sent_ : 0;
    arrived_ = false;
    const int range = fineIid() ? 15 : 7;
    for (int i = 0; i < count; ++i) {
        iid_.addDeltas(i, -range, range);
        icc_.addDeltas(i, 0, 7);
        envelopes_[i] = {variable_ ? ends_[i] : (i + 1) * slotsPerFrame / count, iid_.bands(iid_.values[i]),
                         icc_.bands(icc_.values[i])};
    }
    // When the envelopes stop early or there are none, the last values hold until the end of the
    // frame. This may be a fifth envelope, for which the array has room.
    if (count == 0 || envelopes_[count - 1].end < slotsPerFrame) {
        envelopes_[count] = {slotsPerFrame, iid_.bands(iid_.previous), icc_.bands(icc_.previous)};
        ++count;
    }
    // Every envelope gets at least one slot, whatever a damaged stream says.
    for (int i = 0, begin = 0; i < count; begin = envelopes_[i++].end)
        envelopes_[i].end = std::clamp(envelopes_[i].end, begin + 1, slotsPerFrame - (count - 1 - i));
    // The last end is now always slotsPerFrame, so the weights made from these cover the whole
    // frame. Of the ends 10, 5 and 32, the second becomes 11.
    return std::span(envelopes_).first(count);
}

} // namespace tonvale::aac
