#pragma once

#include "BitReader.h"
#include "StreamParameters.h"

#include <span>

namespace tonvale::aac {

// The parts of a program_config_element that say which channels there are.
struct ProgramConfig {
    int objectType = 0;
    int rateIndex = 0;
    int frontElements = 0;
    bool pairFirst = false; // the first front element is a channel pair
    int frontChannels = 0;
    int sideChannels = 0;
    int backChannels = 0;
    int lfeChannels = 0;

    int channels() const { return frontChannels + sideChannels + backChannels + lfeChannels; }
};

ProgramConfig readProgramConfig(BitReader& reader);

// Reads an ADIF header and takes its first program's parameters; a result code.
[[nodiscard]] int32_t readAdifHeader(BitReader& reader, StreamParameters& stream, ProgramConfig& first);
bool isAdifHeader(std::span<const uint8_t> data);

} // namespace tonvale::aac
