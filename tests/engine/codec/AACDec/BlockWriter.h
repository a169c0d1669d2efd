#pragma once

#include "BitWriter.h"
#include "ChannelStream.h"

#include <random>
#include <vector>

namespace tonvale::test {

using Bytes = std::vector<uint8_t>;

// Writes what an encoder would, but chooses everything itself.

// A band's codebook, scale (or position) and quantised values, window by window.
struct PlannedBand {
    int codebook = 0;
    int scale = 0;
    std::vector<int> values;
};

struct PlannedChannel {
    aac::IcsInfo ics;
    std::vector<PlannedBand> bands; // of all groups
    aac::PulseData pulse;
    aac::TnsFilter tns; // one filter, in the first window; order 0: none
};

// A block with one channel, or two with a common window.
struct PlannedBlock {
    std::vector<PlannedChannel> channels;
    int msMode = 0;
    std::vector<bool> msUsed;
};

Bytes writeBlock(const PlannedBlock& block);

// An ADTS frame around a raw data block.
Bytes inAdts(const Bytes& block, int rate, int channels, int objectType = aac::object_type::lowComplexity);
// The raw data blocks of an ADTS stream with one in each frame.
std::vector<Bytes> blocksOfAdts(const Bytes& stream);

// Blocks that use every codeword of every spectral codebook, all window sequences,
// groups, stereo tools, pulses and noise shaping. One second is some 43 blocks.
class BlockPlanner {
public:
    explicit BlockPlanner(const aac::BandTable& table, int channels) : table(table), channels(channels) {}
    PlannedBlock next();

private:
    int random(int from, int to) { return std::uniform_int_distribution(from, to)(generator); }
    aac::IcsInfo nextWindow();
    void planBands(PlannedChannel& channel, bool second);
    std::vector<int> nextValues(int codebook, int count);

    const aac::BandTable& table;
    int channels;
    std::mt19937 generator;
    aac::WindowSequence sequence = aac::WindowSequence::onlyLong;
    std::array<size_t, 12> nextSymbol{}; // of each codebook
};

} // namespace tonvale::test
