/*
 * Works out which speaker position each output slot has and which slot each decoded channel goes
 * to. Up to two channels are plain left and right; beyond that an explicit program config comes
 * before the standard arrangements. Both ways fill a Builder slot by slot, so the order of the
 * add() calls is the order of channels in the output. Slots that are not filled keep position 0,
 * which matches no bit of a selection mask.
 */
#include "ChannelLayout.h"

#include <algorithm>
#include <initializer_list>

namespace tonvale::aac {
namespace {

using namespace position;

class Builder {
public:
    void add(std::initializer_list<uint32_t> positions) {
        for (const uint32_t position : positions)
            if (slots_ < maxChannels)
                layout.positionOfSlot[slots_++] = position;
    }
    // Centre, left and right arrive first, in one of two orders.
    void orderFront(bool pairFirst) {
        // Indexed by decoding order, giving slots in the order left, centre, right. A pair first
        // means left to 0, right to 2, centre to 1; centre first means centre to 1, left to 0,
        // right to 2.
        const std::array order = pairFirst ? std::array{0, 2, 1} : std::array{1, 0, 2};
        std::ranges::copy(order, layout.slotOfChannel.begin());
    }
    ChannelLayout layout;

private:
    int slots_ = 0;
};

ChannelLayout layoutOf(const ProgramConfig& program) {
    Builder builder;
    if (program.frontChannels == 1)
        builder.add({frontCentre});
    else if (program.frontChannels == 2)
        builder.add({frontLeft, frontRight});
    else if (program.frontChannels == 3) {
        builder.add({frontLeft, frontCentre, frontRight});
        // The program's own flag counts here, not the `pairFirst` given to channelLayout().
        builder.orderFront(program.pairFirst);
    }
    for (int i = 0; i < program.sideChannels; i += 2)
        builder.add({sideLeft, sideRight});
    // Whole pairs come first and an odd channel is the centre: three back channels give left,
    // right, centre.
    for (int i = 0; i + 1 < program.backChannels; i += 2)
        builder.add({backLeft, backRight});
    if (program.backChannels % 2)
        builder.add({backCentre});
    for (int i = 0; i < program.lfeChannels; ++i)
        builder.add({lfe});
    return builder.layout;
}

} // namespace

ChannelLayout channelLayout(const StreamParameters& stream, const std::optional<ProgramConfig>& program,
                            bool pairFirst) {
    Builder builder;
    // Tested before the program, so mono and stereo ignore it. A mono stream's channel 0 counts as
    // front left.
    if (stream.channels <= 2) {
        builder.add({frontLeft, frontRight});
        return builder.layout;
    }
    if (program)
        return layoutOf(*program);

    builder.add({frontLeft, frontCentre, frontRight});
    builder.orderFront(pairFirst);
    // Configuration 7 means eight channels, so it and a bare count of 8 both reach the default,
    // with 3 + 5 positions.
    switch (stream.configuration ? stream.configuration : stream.channels) {
    case 3:
        break;
    case 4:
        builder.add({backCentre});
        break;
    case 5:
        builder.add({backLeft, backRight});
        break;
    case 6:
        builder.add({backLeft, backRight, lfe});
        break;
    default:
        builder.add({sideLeft, sideRight, backLeft, backRight, lfe});
    }
    return builder.layout;
}

} // namespace tonvale::aac
