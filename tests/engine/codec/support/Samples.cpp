/*
 * Turns decoded bytes into 16-bit samples, loads whole files, and measures how far two runs of
 * sound lie apart.
 */
#include "Samples.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

namespace tonvale::test {

std::vector<int16_t> asSamples(const Bytes& bytes) {
    // An odd byte at the end is dropped: 5 bytes give 2 samples.
    std::vector<int16_t> samples(bytes.size() / 2);
    if (!samples.empty())
        std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

Bytes readBytes(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

Difference difference(const std::vector<int16_t>& a, const std::vector<int16_t>& b) {
    Difference result;
    const size_t count = std::min(a.size(), b.size());
    for (size_t i = 0; i < count; ++i) {
        const int step = std::abs(a[i] - b[i]);
        result.largest = std::max(result.largest, step);
        result.rms += static_cast<double>(step) * step;
    }
    // With nothing in common the divisor is 1, so the result is 0 and not NaN.
    result.rms = std::sqrt(result.rms / static_cast<double>(std::max<size_t>(count, 1)));
    return result;
}

} // namespace tonvale::test
