#pragma once

#include <cstdint>
#include <vector>

namespace tonvale::test {

// A tone of 400 Hz and amplitude 8,000 in stored frames, at one of the codec's eight rates.
std::vector<std::vector<uint8_t>> amrTone(int mode, int frames);

} // namespace tonvale::test
