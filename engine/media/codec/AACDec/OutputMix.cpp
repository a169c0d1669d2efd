/*
 * Turns decoded sound, in place, into the channels that the caller wants and returns how many
 * there are now. mixForOutput() settles a single decoded channel first, then layouts of more than
 * two slots, then plain stereo. Results are packed from the start of the sample buffer, so each
 * helper has to read a sample before it writes over it.
 */
#include "OutputMix.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

// Replaces each frame of `stride` samples by the pair that pairOf(frame) returns.
template <class PairOf>
int toPairs(const DecodedFrame& frame, PairOf pairOf) {
    // With a stride of at least 2, `out` never passes `place`, and a pair is complete before it is
    // written.
    const size_t stride = static_cast<size_t>(frame.stride);
    int16_t* out = frame.samples.data();
    for (size_t place = 0; place < frame.samples.size(); place += stride) {
        const std::array<int16_t, 2> pair = pairOf(&frame.samples[place]);
        *out++ = pair[0];
        *out++ = pair[1];
    }
    return 2;
}

// Places in front left, centre, front right, back left, back right, LFE.
int downMix(const DecodedFrame& frame) {
    // 10000 in all three gives 10000 + 7102 + 7102 = 24204 and then 7752. At full scale the
    // product is about 79300 * 5248, which still fits an int.
    const auto mixed = [](int front, int centre, int back) {
        const int sum = front + centre * 5818 / 8192 + back * 5818 / 8192;
        return static_cast<int16_t>(std::clamp(sum * 5248 / 16384, -32768, 32767));
    };
    // The LFE at in[5] is left out of the mix.
    return toPairs(frame, [&](const int16_t* in) {
        return std::array{mixed(in[0], in[1], in[3]), mixed(in[2], in[1], in[4])};
    });
}

int pick(const DecodedFrame& frame, int left, int right) {
    return toPairs(frame, [=](const int16_t* in) { return std::array{in[left], in[right]}; });
}

int monoTwice(const DecodedFrame& frame, int slot) {
    if (frame.stride > 1)
        return pick(frame, slot, slot);
    // Backwards, as the result takes twice the place.
    int16_t* samples = frame.samples.data();
    // The buffer needs room for twice samples.size(). Going forwards, sample 0 would overwrite
    // sample 1 before it is read.
    for (size_t i = frame.samples.size(); i-- > 0;)
        samples[2 * i] = samples[2 * i + 1] = samples[i];
    return 2;
}

int average(const DecodedFrame& frame) {
    int16_t* samples = frame.samples.data();
    // The division rounds towards zero: 3 and 4 give 3, -3 and -4 give -3.
    for (size_t i = 0; i < frame.samples.size(); i += 2)
        samples[i / 2] = static_cast<int16_t>((samples[i] + samples[i + 1]) / 2);
    return 1;
}

int slotOf(const ChannelLayout& layout, uint32_t position, int otherwise) {
    // Looks for exactly this position, whereas the selection in mixManyChannels() is tested as a
    // mask.
    const auto found = std::ranges::find(layout.positionOfSlot, position);
    return found == layout.positionOfSlot.end() ? otherwise
                                                : static_cast<int>(found - layout.positionOfSlot.begin());
}

int mixManyChannels(const DecodedFrame& frame, const ChannelLayout& layout, const OutputOptions& options) {
    if (options.selected != position::all) {
        // The first two selected ones, or a single one twice.
        std::array<int, 2> slots{};
        // A match in slot 3 alone gives slot 3 twice; with no match, slot 0 is taken twice.
        int count = 0;
        for (int slot = 0; slot < frame.stride && count < 2; ++slot)
            if (layout.positionOfSlot[slot] & options.selected)
                slots[count++] = slot;
        return pick(frame, slots[0], slots[count == 2 ? 1 : 0]);
    }
    if (options.mode != OutputMode::atMostStereo)
        return frame.stride;
    if (frame.decoded == 6)
        return downMix(frame);
    // Nothing is mixed here: channels other than the front pair are dropped.
    return pick(frame, slotOf(layout, position::frontLeft, 0), slotOf(layout, position::frontRight, 2));
}

} // namespace

int mixForOutput(const DecodedFrame& frame, const ChannelLayout& layout, const OutputOptions& options) {
    if (frame.decoded == 1) {
        // When only one channel of a larger stream was decoded, the caller still gets a pair.
        if (options.mode == OutputMode::monoAsStereo || frame.streamChannels >= 2)
            return monoTwice(frame, layout.slotOfChannel[0]);
        return 1;
    }
    // The selection of positions counts only on this path, not for a single decoded channel or two
    // slots.
    if (frame.stride > 2)
        return mixManyChannels(frame, layout, options);
    switch (options.mode) {
    case OutputMode::leftTwice:
        return pick(frame, 0, 0);
    case OutputMode::rightTwice:
        return pick(frame, 1, 1);
    case OutputMode::averagedToMono:
        return average(frame);
    default:
        return 2;
    }
}

} // namespace tonvale::aac
