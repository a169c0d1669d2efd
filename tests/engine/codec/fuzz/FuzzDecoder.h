#pragma once

#include "KWAudioCodecAPI.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <vector>

// Drives a decoder with whatever bytes come, as the player would. Built with the
// sanitizers it finds what they find; a decoder that never asks for more input
// ends the process, so that hangs are found as well.
//
// A fuzz target for libFuzzer is one file beside this one:
//
//     extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
//         tonvale::fuzz::drive(kwGetXyzDecAPI, tonvale::fuzz::cut(data, size));
//         return 0;
//     }
namespace tonvale::fuzz {

using Bytes = std::vector<uint8_t>;

// Bytes as inputs: each begins with its length in two bytes.
inline std::vector<Bytes> cut(const uint8_t* data, size_t size) {
    std::vector<Bytes> inputs;
    while (size >= 2) {
        const size_t length = std::min<size_t>(data[0] | data[1] << 8, size - 2);
        inputs.emplace_back(data + 2, data + 2 + length);
        data += 2 + length;
        size -= 2 + length;
    }
    return inputs;
}

// Flips bits, and now and then overwrites, repeats or drops a stretch.
inline Bytes damaged(Bytes bytes, std::mt19937& random) {
    const auto below = [&](size_t end) { return end ? random() % end : 0; };
    for (size_t count = 1 + below(12); count > 0 && !bytes.empty(); --count) {
        const size_t place = below(bytes.size()), length = std::min(below(64), bytes.size() - place);
        const auto from = bytes.begin() + static_cast<std::ptrdiff_t>(place);
        const auto to = from + static_cast<std::ptrdiff_t>(length);
        switch (below(8)) {
        case 0:
            std::generate(from, to, [&] { return static_cast<uint8_t>(random()); });
            break;
        case 1:
            bytes.erase(from, to);
            break;
        case 2: {
            const Bytes copy(from, to);
            bytes.insert(from, copy.begin(), copy.end());
            break;
        }
        default:
            *from ^= static_cast<uint8_t>(1 << below(8));
        }
    }
    return bytes;
}

// `prepare(table, handle)` may hand over a codec header. Returns how many frames came out.
template <class Prepare>
int drive(int32_t (*getter)(KWAudioCodecAPI*), const std::vector<Bytes>& inputs, Prepare prepare) {
    constexpr int32_t capacity = 1 << 18;
    static Bytes sound(capacity);
    KWAudioCodecAPI table;
    void* handle = nullptr;
    int frames = 0;
    if (getter(&table) != 0 || table.Init(&handle) != 0)
        return frames;
    prepare(table, handle);
    for (const Bytes& bytes : inputs) {
        Bytes exact(bytes.begin(), bytes.end()); // on its own, so that reads beyond it show
        KWBuffer input{static_cast<int32_t>(exact.size()), exact.data()};
        if (exact.empty() || table.SetInputData(handle, &input) != 0)
            continue;
        // No format has frames of less than four bytes; some hand a frame out in pieces.
        size_t calls = 1000 + exact.size() / 4;
        for (;;) {
            KWBuffer output{capacity, sound.data()};
            KWAudioFormat format;
            const int32_t result = table.GetOutputData(handle, &output, &format);
            if (result == codec_result::needMoreInput)
                break;
            frames += result == codec_result::ok && output.size > 0;
            if (--calls == 0 || output.size < 0 || output.size > capacity) {
                std::fprintf(stderr, "The decoder hangs, or claims %d bytes.\n", output.size);
                std::abort();
            }
        }
    }
    table.Uninit(handle);
    return frames;
}

inline int drive(int32_t (*getter)(KWAudioCodecAPI*), const std::vector<Bytes>& inputs) {
    return drive(getter, inputs, [](KWAudioCodecAPI&, void*) {});
}

} // namespace tonvale::fuzz
