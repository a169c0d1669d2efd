/*
 * Decodes the same AAC streams with TableDecoder and packagedDecoder and accepts only rounding
 * differences between the two. The streams come either from soundFile, over many rates and
 * profiles, or from a BlockPlanner, whose blocks pass through writeBlock and inAdts into a file.
 * The last test holds our decoder against itself: one sound in ADTS frames, as raw blocks and in a
 * LOAS multiplex has to give equal samples.
 */
#include "AacDecoder.h"
#include "BlockWriter.h"
#include "SampleFiles.h"
#include "TableDecoder.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace ::tonvale::test;
using ::test::soundFile;

constexpr auto raw = static_cast<uint32_t>(StreamForm::raw);
constexpr auto adts = static_cast<uint32_t>(StreamForm::adts);
constexpr auto loas = static_cast<uint32_t>(StreamForm::loas);

// Without the first check two decoders that both gave nothing would agree. Being an ASSERT in a
// helper, it leaves only this function, and the caller's loop goes on with the next stream.
void expectSameSound(const std::vector<int16_t>& ours, const std::vector<int16_t>& theirs) {
    ASSERT_FALSE(theirs.empty());
    EXPECT_EQ(ours.size(), theirs.size());
    const Difference found = difference(ours, theirs);
    EXPECT_LE(found.largest, 1); // both round to 16 bits
    // Where samples differ by 1 at most, an rms of 0.3 lets under 9 in 100 of them differ, as 0.3
    // squared is 0.09.
    EXPECT_LT(found.rms, 0.3);   // 100 dB below full scale
}

// Noise substitution is left out everywhere: each decoder makes noise of its own.
TEST(AacOracle, EveryProfileSoundsAsInThePackagedDecoder) {
    for (const auto& [name, encoder] : {
             std::pair{"lc.aac", "-aac_pns 0 -b:a 128k"},
             std::pair{"loud.aac", "-aac_pns 0 -b:a 320k -af volume=20dB"},
             std::pair{"mono.aac", "-aac_pns 0 -b:a 48k -ac 1"},
             std::pair{"8000.aac", "-aac_pns 0 -b:a 24k -ar 8000"},
             std::pair{"16000.aac", "-aac_pns 0 -b:a 48k -ar 16000"},
             std::pair{"24000.aac", "-aac_pns 0 -b:a 48k -ar 24000"},
             std::pair{"32000.aac", "-aac_pns 0 -b:a 96k -ar 32000"},
             std::pair{"64000.aac", "-aac_pns 0 -b:a 192k -ar 64000"},
             std::pair{"96000.aac", "-aac_pns 0 -b:a 256k -ar 96000"},
             std::pair{"main.aac", "-aac_pns 0 -b:a 96k -profile:a aac_main -aac_pred 1"},
             std::pair{"ltp.aac", "-aac_pns 0 -b:a 96k -profile:a aac_ltp -aac_ltp 1 -strict -2"},
         }) {
        SCOPED_TRACE(name);
        const std::string file = soundFile(name, std::string("-c:a aac ") + encoder, 3);
        expectSameSound(TableDecoder(adts).decode({readBytes(file)}), packagedDecoder(file));
    }
}

TEST(AacOracle, EveryCodewordWindowAndToolIsUnderstood) {
    for (const int rate : {96000, 64000, 44100, 32000, 22050, 16000, 8000})
        for (const int channels : {1, 2}) {
            SCOPED_TRACE(std::to_string(rate) + " Hz, channels: " + std::to_string(channels));
            // One planner serves all 60 blocks, since it carries the window sequence and the next
            // codeword of each codebook from block to block.
            BlockPlanner planner(bandTable(sampleRateIndex(static_cast<uint32_t>(rate))), channels);
            std::string stream;
            for (int i = 0; i < 60; ++i) {
                const Bytes frame = inAdts(writeBlock(planner.next()), rate, channels);
                stream.append(frame.begin(), frame.end());
            }
            const std::string file = ::test::scratchFolder() / "planned.aac";
            ::test::writeFile(file, stream);
            expectSameSound(TableDecoder(adts).decode({readBytes(file)}), packagedDecoder(file));
        }
}

TEST(AacOracle, AllWrappingsGiveTheSameSound) {
    const char* encoder = "-c:a aac -aac_pns 0 -b:a 128k";
    const Bytes stream = readBytes(soundFile("forms.aac", encoder, 3));
    const auto inFrames = TableDecoder(adts).decode({stream});
    EXPECT_EQ(inFrames.size() % 2048, 0u);

    TableDecoder rawDecoder(raw);
    // Raw blocks have no header, so the configuration has to come first: 0x1210 is 00010 0100 0010
    // 000, type 2, rate index 4, two channels.
    ASSERT_EQ(rawDecoder.setHeader({0x12, 0x10}), 0); // LC, 44,100 Hz, two channels
    EXPECT_EQ(rawDecoder.decode(blocksOfAdts(stream)), inFrames);

    const Bytes multiplex = readBytes(soundFile("forms.latm", std::string(encoder) + " -f latm", 3));
    EXPECT_EQ(TableDecoder(loas).decode({multiplex}), inFrames);
}

} // namespace
} // namespace tonvale::aac
