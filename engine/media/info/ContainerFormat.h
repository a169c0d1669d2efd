#pragma once

#include "DataReader.h"

#include <limits>
#include <string>

struct AVInputFormat;

namespace tonvale {

// What a file is, told by its bytes; only when these say little by its name's
// extension, since names lie.
struct ContainerFormat {
    enum class Kind { unknown, library, asf, adif, freeFormat };
    Kind kind = Kind::unknown;
    const AVInputFormat* library = nullptr;            // the demuxer
    int64_t start = 0;                                 // where the format begins, behind any ID3v2 tags
    int64_t end = std::numeric_limits<int64_t>::max(); // and where its bytes end at the latest
};

[[nodiscard]] ContainerFormat identifyContainer(DataReader& reader, const std::string& address);
[[nodiscard]] ContainerFormat flashVideo(); // what RTMP streams are given as

} // namespace tonvale
