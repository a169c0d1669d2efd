/*
 * Feeds broken, mislabelled and doctored files to the opening code and checks that they are
 * refused or can be read to an end. The inputs are real songs or handmade ones, changed in memory
 * as strings, written to the scratch folder and opened by path. Later tests use files that do open
 * but whose notes, names or tags mislead, and hold duration, codec and frame count against the
 * real content.
 */
#include "MadeFiles.h"
#include "OpenedSource.h"
#include "SampleFiles.h"

#include <random>

namespace tonvale {
namespace {

// A second call with the same name replaces the first file, so a source from an earlier round
// should be done with by then.
std::string written(const std::string& name, const std::string& bytes) {
    test::writeFile(test::scratchFolder() / name, bytes);
    return (test::scratchFolder() / name).string();
}

TEST(DamagedFiles, AreRefused) {
    EXPECT_EQ(openingCode(""), -12);
    EXPECT_EQ(openingCode("/no/such/file.mp3"), -19);
    EXPECT_EQ(openingCode("/tmp"), -19);
    EXPECT_EQ(openingCode("ftp://127.0.0.1/a.mp3"), -19);
    EXPECT_EQ(openingCode(written("empty.mp3", "")), -19);
    std::string text;
    while (text.size() < 100'000)
        text += "These are the words of a song, not its sound.\n";
    EXPECT_EQ(openingCode(written("text.mp3", text)), -19);
    EXPECT_EQ(openingCode(written("text.m4a", text)), -19);
}

// Some of their samples look like the headers of MP3 frames, and would play as loud noise.
TEST(DamagedFiles, SoundOfAnUnknownKindIsRefused) {
    // The noise is ffmpeg's second input, hence -map 1. At an amplitude of 0.0006 its samples stay
    // within about 20 steps of zero, and the fixed seed gives the same ones on each run.
    const std::string whisper = "-f lavfi -i anoisesrc=r=44100:a=0.0006:d=4:seed=1 -map 1 -ac 2 ";
    EXPECT_EQ(openingCode(test::soundFile("bare.wav", whisper + "-f s16be")), -19);
    // Nor does it matter what stands behind the header of a known one.
    const std::string aiff = test::readFile(test::soundFile("whisper.aiff", whisper)).substr(0, 54);
    // The 54 bytes are ffmpeg's AIFF header: 12 for FORM, 26 for COMM and 16 up to the samples in
    // SSND. Real MP3 frames follow it here, and still must not be played.
    EXPECT_EQ(openingCode(written("frames.wav", aiff + test::readFile(makeFreeFormat()))), -19);
    // Samples that flicker between -1 and 0 look like tiny frames, all of one length.
    std::string flicker;
    // The length of 8 is given because the literal holds zeros, at which it would otherwise end.
    // Each round adds the samples -1, 0, 0, 0.
    for (int i = 0; i < 200; ++i)
        flicker.append("\xff\xff\0\0\0\0\0\0", 8);
    EXPECT_EQ(openingCode(written("flicker.wav", flicker)), -19);
}

// Each cut must end in a refusal or in a source that reads to an end.
TEST(DamagedFiles, CutAnywhereTheyEnd) {
    for (const char* name : {"a.mp3", "a.m4a", "a.flac", "a.wav", "a.aac", "a.flv", "a.ts", "a.wma"}) {
        const std::string whole = test::readFile(test::soundFile(name, "", 1));
        // Headers are cut finely, at 1, 8, 15 and so on up to 204, the rest in steps of a 25th of
        // the file. The second step can't be zero: it is reached only when the file has more than
        // 200 bytes.
        for (size_t cut = 1; cut < whole.size(); cut += cut < 200 ? 7 : whole.size() / 25) {
            SCOPED_TRACE(std::string(name) + " cut at " + std::to_string(cut));
            auto opened = MediaSource::open({written(std::string("cut-") + name, whole.substr(0, cut)), {}},
                                            nullptr, {});
            if (auto* source = std::get_if<std::unique_ptr<MediaSource>>(&opened))
                readToEnd(**source);
            else
                EXPECT_LT(std::get<MediaFailure>(opened).code, 0);
        }
    }
}

// Headers with wrong bytes: refused or read to an end, and what is told of them stays sane.
TEST(DamagedFiles, WithWrongBytesTheyEnd) {
    // The fixed seed repeats the same damage on each run. All files and rounds draw from this one
    // generator, so a single round can't be repeated without those before it.
    std::mt19937 random(11);
    const std::string files[] = {test::soundFile("a.mp3", "", 1),
                                 test::soundFile("a.m4a", "", 1),
                                 test::soundFile("a.flac", "", 1),
                                 test::soundFile("a.wav", "", 1),
                                 test::soundFile("a.wma", "", 1),
                                 makeApe(),
                                 makeAmr()};
    for (const std::string& path : files) {
        const std::string whole = test::readFile(path);
        for (int round = 0; round < 150; ++round) {
            std::string damaged = whole;
            // Odd rounds hit the first 1000 bytes, where headers are, and even ones any place. The
            // files must therefore have at least 1000 bytes.
            for (int i = 0; i < 3; ++i)
                damaged[random() % (round % 2 ? 1000 : damaged.size())] = char(random());
            SCOPED_TRACE(path + " round " + std::to_string(round));
            auto opened = MediaSource::open({written("damaged", damaged), {}}, nullptr, {});
            auto* source = std::get_if<std::unique_ptr<MediaSource>>(&opened);
            if (!source)
                continue;
            // A refusal is a good outcome too. Once opened, though, the file may not report a
            // negative duration.
            EXPECT_GE((*source)->audio().durationMs, 0);
            readToEnd(**source);
            // The seek may fail on a damaged file; only when it succeeds must reading come to an
            // end again.
            if ((*source)->seek(500) == 0)
                readToEnd(**source);
        }
    }
}

TEST(DamagedFiles, ClaimsBeyondTheFilesSizeAreNotBelieved) {
    std::string song = test::readFile(test::soundFile("constant.mp3", "-b:a 128k"));
    // The encoder's note is marked "Info" at a constant bit rate and "Xing" at a variable one.
    const size_t tag = song.find("Info") != std::string::npos ? song.find("Info") : song.find("Xing");
    // Four letters and four bytes of flags stand before the frame count, which has its high byte
    // first: 2,147,483,647 frames.
    song.replace(tag + 8, 4, "\x7f\xff\xff\xff", 4);
    const auto source = openSource(written("claims.mp3", song));
    ASSERT_TRUE(source);
    EXPECT_NEAR(double(source->audio().durationMs), 10'000, 200);
    // Zero means that the count isn't known; the duration has to come from elsewhere than the
    // note.
    EXPECT_EQ(source->audio().totalFrames, 0);
    readToEnd(*source);

    std::string wave = test::readFile(test::soundFile("pcm.wav"));
    // In a WAV file the chunk's size follows its name with the low byte first, so these bytes
    // claim nearly 2 GiB.
    wave.replace(wave.find("data") + 4, 4, "\xff\xff\xff\x7f", 4);
    const auto waveSource = openSource(written("claims.wav", wave));
    ASSERT_TRUE(waveSource);
    EXPECT_NEAR(double(waveSource->audio().durationMs), 10'000, 10);
}

// What its encoder noted in an MP3 is out of date once others have changed the file.
TEST(Mp3Notes, AreHeldAgainstTheFile) {
    const std::string song = test::readFile(test::soundFile("constant.mp3", "-b:a 128k"));
    std::string wrongCount = song;
    // The count becomes 10 frames. Believed, it would give 10 × 1152 samples, only 261 ms.
    wrongCount.replace(song.find("Info") + 8, 4, std::string("\0\0\0\x0a", 4));
    // The "picture" in the tag is full of frames.
    const std::string size = {char(song.size() + 32), char((song.size() + 32) >> 8),
                              char((song.size() + 32) >> 16), '\0'};
    const std::string apeFooter =
        "APETAGEX" + std::string("\xd0\x07\0\0", 4) + size + "\1" + std::string(15, '\0');
    const std::string id3v1 = "TAG" + std::string(125, ' ');

    // A soundFrames of 0 stands for a note that was rejected. In the tagged case the second song
    // belongs to the tag, so the note still fits the first one and its 441,000 sample frames, 10 s
    // at 44,100 Hz, hold.
    const struct {
        const char* what;
        std::string bytes;
        int64_t durationMs;
        int64_t soundFrames;
    } cases[] = {{"joined", song + song, 20'080, 0},
                 {"cut", song.substr(0, song.size() / 2), 5'000, 0},
                 {"wrong count", wrongCount, 10'000, 0},
                 {"tagged", song + song + apeFooter + id3v1, 10'000, 441'000}};
    for (const auto& [what, bytes, durationMs, soundFrames] : cases) {
        SCOPED_TRACE(what);
        const auto source = openSource(written("noted.mp3", bytes));
        ASSERT_TRUE(source);
        EXPECT_NEAR(double(source->audio().durationMs), double(durationMs), 40);
        EXPECT_EQ(source->audio().totalFrames, soundFrames);
        // The last frame's time shows that reading goes as far as the duration says, neither
        // stopping early nor running on into the tag.
        const MediaFrame last = readToEnd(*source).back();
        EXPECT_NEAR(double(last.timeMs), double(durationMs), 60); // two frames
    }
}

TEST(Addresses, ContentDecidesNotTheName) {
    const std::string aac = test::readFile(test::soundFile("aac.m4a", "-c:a aac"));
    // The name has spaces, a letter outside ASCII and the ending of another format, while the
    // content is an MP4 file.
    const auto source = openSource(written("named wrong é.mp3", aac));
    ASSERT_TRUE(source);
    EXPECT_EQ(source->audio().codec, audio_codec::aac);
}

TEST(Addresses, FileAddressesAreDecoded) {
    written("with space.wav", test::readFile(test::soundFile("pcm.wav")));
    // The path holds %20 where the file's name has a space. An empty host and "localhost" must
    // both lead to the local file.
    EXPECT_TRUE(openSource("file://" + test::scratchFolder().string() + "/with%20space.wav"));
    EXPECT_TRUE(openSource("file://localhost" + test::scratchFolder().string() + "/with%20space.wav"));
}

// Covers are larger than any probe looks at.
TEST(Addresses, PictureInFrontOfTheSong) {
    // Each of the four size bytes carries 7 bits, so 0x50 in the second place weighs 2^14:
    // 1,310,720 bytes, as many as the zeros that follow.
    const std::string size{"\x00\x50\x00\x00", 4}; // 80 × 16,384 bytes
    const std::string tag = std::string("ID3\x03\x00\x00", 6) + size + std::string(80 * 16384, '\0');
    const auto source =
        openSource(written("cover.mp3", tag + test::readFile(test::soundFile("bare.aac", "-c:a aac"))));
    ASSERT_TRUE(source);
    EXPECT_EQ(source->audio().codec, audio_codec::aac);
    EXPECT_EQ(source->firstFrameOffset(), int64_t(tag.size()));
}

TEST(Addresses, ATagBehindTheFirstFrame) {
    const std::string song = test::readFile(test::soundFile("bare.aac", "-c:a aac"));
    const auto byte = [&](size_t at) { return size_t(uint8_t(song[at])); };
    // An ADTS frame's length has 13 bits: two in byte 3, eight in byte 4 and three in byte 5. With
    // 0, 0x2e and 0x9f there it is 0 | 368 | 4 = 372 bytes, header included.
    const size_t frame = (byte(3) & 3) << 11 | byte(4) << 3 | byte(5) >> 5;
    // The last two size bytes make 7 × 128 + 104 = 1000.
    const std::string tag = std::string("ID3\x04\x00\x00\x00\x00\x07\x68", 10) + std::string(1000, '\0');
    const auto source =
        openSource(written("tagged.aac", tag + song.substr(0, frame) + tag + song.substr(frame)));
    ASSERT_TRUE(source);
    EXPECT_EQ(source->audio().codec, audio_codec::aac);
    // Neither the tag in front nor the one between the first two frames may cost a frame or add
    // one.
    EXPECT_EQ(readToEnd(*source).size(), readToEnd(*openSource(test::soundFile("bare.aac"))).size());
}

} // namespace
} // namespace tonvale
