#pragma once

#include "BitWriter.h"
#include "sbr/SbrBandTables.h"
#include "sbr/SbrCodebooks.h"

#include <optional>
#include <vector>

namespace tonvale::test {

// A coded vector: a start value and differences along the bands, or differences
// to the vector before it.
struct CodedValues {
    bool timeDelta = false;
    int start = 0;
    std::vector<int> deltas;
};

struct SbrChannelPlan {
    aac::SbrFrameGrid::Class frameClass = aac::SbrFrameGrid::FixFix;
    int startShift = 0, endShift = 0;   // time slots
    std::vector<int> forward, backward; // distances between borders: 2, 4, 6 or 8 time slots
    int pointer = 0;
    std::vector<bool> highResolution; // one per envelope
    std::vector<CodedValues> envelopes, noise;
    std::vector<int> filterModes;
    std::vector<bool> sinusoids; // empty: none
};

struct PsPlan {
    bool header = true;
    int iidMode = 0, iccMode = 0; // -1: switched off
    bool extension = false;
    std::vector<int> ends;             // variable borders, in slots; else even ones
    std::vector<CodedValues> iid, icc; // deltas only
};

struct SbrPlan {
    std::optional<aac::SbrHeaderParams> header;
    int amplitudeResolution = 0; // what the last header said
    bool coupled = false;
    std::vector<SbrChannelPlan> channels; // one or two
    std::optional<PsPlan> ps;
};

// The payload of a fill element, from the extension type on.
std::vector<uint8_t> writeSbr(const SbrPlan& plan);

} // namespace tonvale::test
