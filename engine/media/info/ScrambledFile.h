#pragma once

#include "DataReader.h"

#include <memory>
#include <string>

namespace tonvale {

// Songs kept on disk in a form that other players don't open by accident. It
// is obfuscation: who reads this can undo it, and nothing secret depends on it.
//
//   0  "ifmt"
//   4  the stream's codec, such as " MP3"
//   8  fe fe fe fe
//   12 length of the clear part, 32 bits little-endian
//   16 the clear part: the file's bytes before its first frame, at most 64 KB
//      then the rest, each byte XOR a fixed table at (place in this part mod 256)

// Whether the file begins with such a header.
[[nodiscard]] bool isScrambled(const std::string& path);

// Writes `source`, a song that the engine can open, as a scrambled file. 0 or
// a code of source_result; `target` does not exist after a failure.
[[nodiscard]] int32_t scrambleFile(const std::string& source, const std::string& target);

// The file at the path, its scrambling undone. Null when it can't be opened.
[[nodiscard]] std::unique_ptr<DataReader> openLocalFile(const std::string& path);

} // namespace tonvale
