/*
 * Feeds damaged AAC streams to the decoder through its function table and checks that it comes to
 * an end and still gives sound from the whole copies that follow. The streams are encoded fixtures
 * of several profiles and wrappings, planned blocks, and a core stream with an added payload. ADTS
 * streams are also cut into raw blocks and damaged one by one.
 */
#include "AacDecoder.h"
#include "BlockWriter.h"
#include "CodecGetters.h"
#include "FuzzDecoder.h"
#include "SampleFiles.h"
#include "TableDecoder.h"
#include "sbr/AacOracle.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace ::tonvale::test;

// The sanitized build finds what these streams break; here they have to end.
TEST(AacDamage, DecodersOutliveIt) {
    const auto fixture = [](const char* name, const char* encoder) {
        return readBytes(
            ::test::soundFile(std::string("short-") + name, std::string("-c:a aac ") + encoder, 0.4));
    };
    Bytes planned;
    // Index 4 is 44,100 Hz, which has to match the rate given to inAdts below.
    BlockPlanner planner(bandTable(4), 2);
    for (int i = 0; i < 20; ++i) {
        const Bytes frame = inAdts(writeBlock(planner.next()), 44100, 2);
        planned.insert(planned.end(), frame.begin(), frame.end());
    }
    Bytes efficient;
    // Band replication with parametric stereo, the same bytes as replicationInStereo in
    // HighEfficiencyTest.cpp.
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

    // The fixed seed repeats the same damage in each run, so that a failure can be found again.
    std::mt19937 random(1);
    for (int round = 0; round < 60; ++round)
        for (const auto& [streamForm, stream] : streams) {
            const auto inForm = [](StreamForm value) {
                // Holds its own copy of the form, as it is called after the outer function has
                // returned.
                return [value](KWAudioCodecAPI& api, void* handle) {
                    api.SetParam(handle, param::streamForm, &value);
                };
            };
            // What comes after the damage is heard, but for a frame that it made up: up to 8 KiB.
            const std::vector<Bytes> inputs{fuzz::damaged(stream, random), fuzz::damaged(stream, random),
                                            stream, stream, stream};
            EXPECT_GT(fuzz::drive(kwGetAACDecAPI, inputs, inForm(streamForm)), 10);

            if (streamForm != StreamForm::adts)
                continue;
            // Here the damage cannot move the borders between blocks, so it reaches the decoding
            // of each one.
            std::vector<Bytes> samples;
            for (const Bytes& block : blocksOfAdts(stream))
                samples.push_back(fuzz::damaged(block, random));
            fuzz::drive(kwGetAACDecAPI, samples, inForm(StreamForm::raw));
        }
}

} // namespace
} // namespace tonvale::aac
