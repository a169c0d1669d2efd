#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tonvale::test {

using Bytes = std::vector<uint8_t>;

std::vector<int16_t> asSamples(const Bytes& bytes);
Bytes readBytes(const std::string& path);

// In steps of 16 bits, over what both have.
struct Difference {
    double rms = 0;
    int largest = 0;
};
Difference difference(const std::vector<int16_t>& a, const std::vector<int16_t>& b);

} // namespace tonvale::test
