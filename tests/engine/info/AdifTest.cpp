/*
 * Builds an AAC stream behind a handmade ADIF header and checks that a source opened on it reports
 * the header's format and hands out the file's bytes unchanged. The sound comes from an ADTS file
 * whose frames are read first and stripped of their own headers.
 */
#include "OpenedSource.h"
#include "SampleFiles.h"

#include <bitset>

namespace tonvale {
namespace {

// "ADIF", then bits: no copyright, variable rate, 131,072 bit/s, one layout of
// one pair in front at 44,100 Hz.
std::string adifHeader() {
    std::string bits = "0"
                       "00"
                       "1" +
                       std::bitset<23>(131'072).to_string() + "0000" +
                       "0000"
                       "01"
                       "0100"
                       "0001"
                       "0000"
                       "0000"
                       "00"
                       "000"
                       "0000"
                       "0"
                       "0"
                       "0"
                       "1"
                       "0000";
    // The 70 bits above are filled up with zeros to 72, so that they make 9 whole bytes.
    bits.resize((bits.size() + 7) / 8 * 8, '0');
    std::string header = "ADIF";
    for (size_t i = 0; i < bits.size(); i += 8)
        header += char(std::bitset<8>(bits.substr(i, 8)).to_ulong());
    // The zero is added as a char, since a literal "\0" would append nothing.
    return header + '\0'; // an empty comment
}

TEST(Adif, GivesTheWholeStreamAndItsHeader) {
    const auto frames = readToEnd(*openSource(test::soundFile("stream.aac", "-c:a aac")));
    std::string stream = adifHeader();
    for (const MediaFrame& frame : frames)
        stream.append(frame.data.begin() + 7, frame.data.end()); // without the ADTS header
    test::writeFile(test::scratchFolder() / "whole.aac", stream);

    const auto source = openSource((test::scratchFolder() / "whole.aac").string());
    ASSERT_TRUE(source);
    const AudioStream& audio = source->audio();
    EXPECT_EQ(audio.codec, audio_codec::aac);
    EXPECT_EQ(audio.subtype, fourCC("ADIF"));
    EXPECT_EQ(audio.format, (KWAudioFormat{44100, 2, 16}));
    // An ADIF header holds no length, so a tenth either way is allowed.
    EXPECT_NEAR(double(audio.durationMs), 10'000, 1000);
    const auto& header = std::get<std::vector<uint8_t>>(audio.header);
    EXPECT_TRUE(stream.starts_with(std::string(header.begin(), header.end())));

    // Wherever the seek points, reading starts again at the first byte, header included.
    for (const int64_t timeMs : {0, 5000}) {
        ASSERT_EQ(source->seek(timeMs), 0);
        std::string read;
        for (const MediaFrame& frame : readToEnd(*source))
            read.append(frame.data.begin(), frame.data.end());
        EXPECT_TRUE(read == stream);
    }
}

} // namespace
} // namespace tonvale
