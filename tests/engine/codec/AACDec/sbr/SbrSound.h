#pragma once

#include "AacOracle.h"
#include "SbrWriter.h"

#include <random>

namespace tonvale::test {

// The same frames out of our band replication and out of the packaged decoder,
// as 16-bit samples per channel. Both get the same core sound.
struct BothSounds {
    std::vector<std::vector<float>> ours, theirs;
    int rejected = 0; // frames that either side refused

    // Root mean square of the difference in the worst frame; rounding alone makes 0.29.
    double difference(size_t channel) const;
};

// One payload per access unit of `core`, which has one channel or two.
BothSounds decodeBoth(int coreRate, int coreChannels, std::span<const Bytes> core,
                      std::span<const SbrPlan> plans);

// Tones over noise, as access units.
std::vector<Bytes> coreSound(int rate, int channels, int frames);

// A plan that says as little as possible: one envelope, all bands alike, next to no noise.
SbrPlan plainPlan(const aac::SbrHeaderParams& header, const aac::SbrBandTables& tables, int channels);

// Draws valid plans: all grids, both resolutions and directions, sinusoids, filter
// modes, coupling and, when asked for, stereo images.
class SbrPlanner {
public:
    SbrPlanner(const aac::SbrHeaderParams& header, const aac::SbrBandTables& tables, int channels)
        : header(header), tables(tables), channels(channels) {}

    SbrPlan next();
    PsPlan nextImage(int iidMode, int iccMode);

private:
    int random(int from, int to) { return std::uniform_int_distribution(from, to)(generator); }
    SbrChannelPlan drawGrid(int endShift);
    CodedValues drawValues(size_t count, int lowest, int highest);
    void drawContent(SbrChannelPlan& channel, bool balance);

    aac::SbrHeaderParams header;
    aac::SbrBandTables tables;
    int channels;
    std::mt19937 generator;
    int frames = 0, images = 0;
    int startShift = 0; // where the frame before ended
};

} // namespace tonvale::test
