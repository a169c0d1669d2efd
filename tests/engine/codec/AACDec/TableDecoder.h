#pragma once

#include "SoundDecoder.h"

#include <string>

namespace tonvale::test {

// The decoder as the player drives it, for one form of stream.
class TableDecoder : public SoundDecoder {
public:
    explicit TableDecoder(uint32_t streamForm);

    int32_t setHeader(Bytes header);
    std::vector<int16_t> decode(const std::vector<Bytes>& inputs); // throws on any failure
};

// What the packaged decoder makes of a file, as 16-bit samples.
std::vector<int16_t> packagedDecoder(const std::string& path);

} // namespace tonvale::test
