#include "Decoding.h"
#include "FuzzDecoder.h"
#include "LayerIIIWriter.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::mp3::test {
namespace {

// In the sanitized build this finds reads and writes out of place; here, hangs.
TEST(MP3Damage, DecoderOutlivesIt) {
    std::mt19937 random(7);
    std::vector<Bytes> streams;
    for (int version = 0; version < 2; ++version) {
        for (int block = 0; block < 4; ++block)
            streams.push_back(randomLayerIII({version, 1, 1, block, block, block == 2}, 6, random));
    }
    for (const auto& [name, arguments] :
         {std::pair{"damage.mp3", "-b:a 96k"}, std::pair{"damage.mp2", "-b:a 128k"}})
        streams.push_back(readBytes(::test::soundFile(name, arguments, 0.3)));
    Bytes layerI = streams.back();
    for (size_t i = 0; i + 416 <= layerI.size(); i += 416)
        std::copy_n(std::initializer_list<uint8_t>{0xff, 0xff, 0xc0, 0x50}.begin(), 4, &layerI[i]);
    streams.push_back(layerI);

    int frames = 0;
    for (int round = 0; round < 300; ++round) {
        const Bytes bytes = fuzz::damaged(streams[static_cast<size_t>(round) % streams.size()], random);
        std::vector<Bytes> inputs;
        for (size_t start = 0; start < bytes.size();) {
            const size_t length = std::min<size_t>(1 + random() % 1500, bytes.size() - start);
            inputs.emplace_back(&bytes[start], &bytes[start] + length);
            start += length;
        }
        frames += fuzz::drive(kwGetMP3DecAPI, inputs);
    }
    // More than one frame a round on average, so that the damage doesn't just keep the decoder
    // from starting.
    EXPECT_GT(frames, 300);
}

} // namespace
} // namespace tonvale::mp3::test
