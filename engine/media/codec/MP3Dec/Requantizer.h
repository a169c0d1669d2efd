#pragma once

#include <cstdint>

namespace tonvale::mp3 {

// |x|^(4/3) * 2^(exponent / 4) as a spectral line (see FilterBank.h), at most lineLimit.
int32_t requantized(int x, int exponent);

// The same for x from 0 to 15.
const int32_t* requantizedSmall(int exponent);

} // namespace tonvale::mp3
