#pragma once

#include <string>

namespace tonvale {

// Ten seconds of files that ffmpeg has no encoder for: true containers around
// frames whose bytes only tell one from the other.
std::string makeAmr();
std::string makeApe();

// Ten seconds of an MP3 whose frames don't tell their length.
std::string makeFreeFormat();

} // namespace tonvale
