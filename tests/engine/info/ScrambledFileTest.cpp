#include "ScrambledFile.h"

#include "OpenedSource.h"
#include "SampleFiles.h"

namespace tonvale {
namespace {

const std::string target = (test::scratchFolder() / "scrambled.mp3").string();

bool sameSound(const std::vector<MediaFrame>& a, const std::vector<MediaFrame>& b) {
    return std::ranges::equal(a, b, [](const MediaFrame& x, const MediaFrame& y) {
        return x.firstSample == y.firstSample && x.timeMs == y.timeMs && x.data == y.data;
    });
}

TEST(ScrambledFile, PlaysLikeTheOriginal) {
    const struct {
        std::string source;
        const char* begins;
    } cases[] = {{test::soundFile("constant.mp3", "-b:a 128k"), "ifmt MP3"},
                 {test::soundFile("pcm.wav"), "ifmt#WMA"},
                 {test::soundFile("aac.m4a", "-c:a aac"), "ifmt AAC"},
                 {test::soundFile("lossless.flac"), "ifmtFLAC"},
                 {test::soundFile("windows.wma", "-c:a wmav2"), "ifmt WMA"}};
    for (const auto& [source, begins] : cases) {
        SCOPED_TRACE(source);
        EXPECT_FALSE(isScrambled(source));
        ASSERT_EQ(scrambleFile(source, target), 0);
        EXPECT_TRUE(isScrambled(target));
        const std::string bytes = test::readFile(target);
        EXPECT_EQ(bytes.substr(0, 12), begins + std::string("\xfe\xfe\xfe\xfe"));
        EXPECT_EQ(bytes.size(), test::readFile(source).size() + 16);
        EXPECT_NE(bytes.substr(100'000, 1000), test::readFile(source).substr(100'000 - 16, 1000));

        const auto original = openSource(source);
        const auto scrambled = openSource(target);
        ASSERT_TRUE(original && scrambled);
        EXPECT_TRUE(sameSound(readToEnd(*original), readToEnd(*scrambled)));
        ASSERT_EQ(original->seek(5000) | scrambled->seek(5000), 0);
        EXPECT_TRUE(sameSound(readToEnd(*original), readToEnd(*scrambled)));
    }
}

TEST(ScrambledFile, OfAScrambledOneIsTheSame) {
    const std::string again = (test::scratchFolder() / "again.mp3").string();
    ASSERT_EQ(scrambleFile(test::soundFile("constant.mp3", "-b:a 128k"), target), 0);
    ASSERT_EQ(scrambleFile(target, again), 0);
    EXPECT_TRUE(test::readFile(again) == test::readFile(target));
}

TEST(ScrambledFile, FailuresLeaveNoTarget) {
    std::filesystem::remove(target);
    test::writeFile(test::scratchFolder() / "text.mp3", "no sound at all");
    EXPECT_EQ(scrambleFile("", target), -12);
    EXPECT_EQ(scrambleFile("/no/such/song.mp3", target), -19);
    EXPECT_EQ(scrambleFile((test::scratchFolder() / "text.mp3").string(), target), -19);
    EXPECT_FALSE(std::filesystem::exists(target));
    const std::string song = test::soundFile("constant.mp3", "-b:a 128k");
    EXPECT_LT(scrambleFile(song, song), 0);
    EXPECT_FALSE(isScrambled(song));
    EXPECT_LT(scrambleFile(song, "/no/such/folder/target"), 0);
}

TEST(ScrambledFile, CutOrDamagedIsNoCrash) {
    ASSERT_EQ(scrambleFile(test::soundFile("constant.mp3", "-b:a 128k"), target), 0);
    std::string bytes = test::readFile(target);
    for (const size_t size : {0, 3, 11, 12, 15, 16, 17, 100}) {
        test::writeFile(target, bytes.substr(0, size));
        EXPECT_EQ(openingCode(target), source_result::cannotOpen) << size;
    }
    bytes.replace(12, 4, "\xff\xff\xff\xff"); // a clear part beyond the file's end
    test::writeFile(target, bytes);
    EXPECT_LT(openingCode(target), 1);
}

} // namespace
} // namespace tonvale
