/*
 * Makes AMR, free-format MP3 and APE files byte by byte or from another song's frames, and returns
 * their paths. Each holds 10 s as its headers and frames count it, but the AMR and APE frames
 * carry filler, good for parsing and not for decoding.
 */
#include "MadeFiles.h"

#include "OpenedSource.h"
#include "SampleFiles.h"

#include <vector>

namespace tonvale {
namespace {

// The low byte comes first: number(3990, 2) gives 0x96, 0x0f.
std::string number(uint64_t value, int size) {
    std::string bytes;
    for (int i = 0; i < size; ++i)
        bytes += char(value >> 8 * i);
    return bytes;
}

std::string written(const std::string& name, const std::string& bytes) {
    test::writeFile(test::scratchFolder() / name, bytes);
    return (test::scratchFolder() / name).string();
}

} // namespace

std::string makeAmr() {
    std::string file = "#!AMR\n";
    // The frame's number fills its bytes, so that no two are alike: frame 300 has 0x2c thirty
    // times, then 1. With its first byte that makes 32 bytes.
    for (int frame = 0; frame < 500; ++frame) // 20 ms each at 12.2 kbit/s
        file += '\x3c' + std::string(30, char(frame)) + char(frame >> 8);
    return written("made.amr", file);
}

std::string makeFreeFormat() {
    std::string file;
    for (MediaFrame& frame :
         readToEnd(*openSource(test::soundFile("bare.mp3", "-b:a 128k -write_xing 0 -id3v2_version 0")))) {
        // A bit rate index of 0 means free format, where a parser must find the frame's length by
        // itself. The low four bits stay, since they hold the sample rate and the padding.
        frame.data[2] &= 0x0f; // the bit rate
        file.append(frame.data.begin(), frame.data.end());
    }
    return written("free.mp3", file);
}

std::string makeApe() {
    // Ten frames of 42,000 leave 21,000 samples for the last.
    constexpr int rate = 44100, perFrame = 42'000, frames = 11,
                  lastFrame = 10 * rate - (frames - 1) * perFrame;
    constexpr int descriptorSize = 52, headerSize = 24, tableSize = 4 * frames;
    // 52 + 24 + 4 × 11 = 120, the offset of the first frame.
    const int firstFrame = descriptorSize + headerSize + tableSize;
    std::string table, data;
    for (int frame = 0; frame < frames; ++frame) {
        // The table entry is taken before the data grows, and so points at this frame's start.
        table += number(uint64_t(firstFrame) + data.size(), 4);
        data += std::string(size_t(9'001 + 3 * frame), char('a' + frame)); // ends anywhere within a word
    }
    // The fields must add up to the 52 bytes of descriptorSize, and those of the header below to
    // 24, or the table's offsets would miss the frames.
    const std::string descriptor = "MAC " + number(3990, 2) + number(0, 2) + number(descriptorSize, 4) +
                                   number(headerSize, 4) + number(tableSize, 4) + number(0, 4) +
                                   number(data.size(), 4) + number(0, 4) + number(0, 4) +
                                   std::string(16, '\0');
    const std::string header = number(2000, 2) + number(0, 2) + number(perFrame, 4) + number(lastFrame, 4) +
                               number(frames, 4) + number(16, 2) + number(2, 2) + number(rate, 4);
    return written("made.ape", descriptor + header + table + data);
}

} // namespace tonvale
