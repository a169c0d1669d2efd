#include "AacDecoder.h"
#include "SampleFiles.h"
#include "TableDecoder.h"
#include "sbr/AacOracle.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace ::tonvale::test;

// Overwrites, removes and repeats bytes here and there.
Bytes damaged(Bytes bytes, std::mt19937& random) {
    const auto below = [&](size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(random); };
    for (size_t count = 1 + below(20); count > 0 && bytes.size() > 64; --count) {
        const auto place = bytes.begin() + static_cast<std::ptrdiff_t>(below(bytes.size() - 32));
        switch (below(4)) {
        case 0:
            bytes.erase(place, place + static_cast<std::ptrdiff_t>(below(32)));
            break;
        case 1:
            bytes.insert(place, below(32), static_cast<uint8_t>(below(256)));
            break;
        default:
            *place = static_cast<uint8_t>(below(256));
        }
    }
    return bytes;
}

// The sanitized build finds what these streams break; here they have to end.
TEST(AacDamage, DecodersOutliveIt) {
    constexpr auto form = [](StreamForm value) { return static_cast<uint32_t>(value); };
    const auto fixture = [](const char* name, const char* encoder) {
        return readBytes(
            ::test::soundFile(std::string("short-") + name, std::string("-c:a aac ") + encoder, 0.4));
    };
    Bytes planned;
    BlockPlanner planner(bandTable(4), 2);
    for (int i = 0; i < 20; ++i) {
        const Bytes frame = inAdts(writeBlock(planner.next()), 44100, 2);
        planned.insert(planned.end(), frame.begin(), frame.end());
    }
    Bytes efficient;
    const Bytes payload{0xDD, 0x78, 0x10, 0x00, 0x03, 0xC0, 0x02, 0x95, 0xB0, 0x17, 0xFE, 0x00, 0x00};
    for (const Bytes& block : blocksOfAdts(fixture("core.aac", "-ac 1 -ar 24000"))) {
        const Bytes frame = inAdts(withFillElement(block, payload), 24000, 1);
        efficient.insert(efficient.end(), frame.begin(), frame.end());
    }
    const std::vector<std::pair<StreamForm, Bytes>> streams{
        {StreamForm::adts, fixture("lc.aac", "")},
        {StreamForm::adts, fixture("main.aac", "-profile:a aac_main -aac_pred 1")},
        {StreamForm::adts, fixture("ltp.aac", "-profile:a aac_ltp -aac_ltp 1 -strict -2")},
        {StreamForm::adts, fixture("six.aac", "-ac 6")},
        {StreamForm::loas, fixture("lc.latm", "-f latm")},
        {StreamForm::adts, planned},
        {StreamForm::adts, efficient},
    };

    std::mt19937 random(1);
    for (int round = 0; round < 60; ++round)
        for (const auto& [streamForm, stream] : streams) {
            TableDecoder decoder(form(streamForm));
            const auto drain = [&](const Bytes& bytes) {
                decoder.give(bytes);
                int calls = 0;
                while (decoder.take().result != codec_result::needMoreInput)
                    ASSERT_LT(++calls, 10'000);
            };
            // In wrappings, and as samples that are what they are.
            drain(damaged(stream, random));
            drain(damaged(stream, random));
            if (streamForm == StreamForm::adts) {
                decoder.set(param::streamForm, form(StreamForm::raw));
                for (const Bytes& block : blocksOfAdts(stream))
                    drain(damaged(block, random));
            }
            // And then it still decodes.
            decoder.set(param::streamForm, form(streamForm));
            decoder.set(codec_param::flush, 1);
            decoder.give(stream);
            decoder.take();
            EXPECT_EQ(decoder.take().result, codec_result::ok);
        }
}

} // namespace
} // namespace tonvale::aac
