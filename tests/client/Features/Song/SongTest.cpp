/*
 * Pins down how song records become objects and how those become records again. Loosely typed
 * values are turned into lengths, qualities, addresses and rights, with a fixed fallback where a
 * value is missing or of the wrong kind. Later tests cover what survives an update or a copy, and
 * what a page is given of a local song.
 */
#include "Song/LQLocalSong.h"
#include "Song/LQRemoteSong.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

QVariantMap variant(const char* quality, bool exists) {
    return {{"quality", quality}, {"isExist", exists}, {"filesize", 100}};
}

// The expiry is an absolute time in milliseconds; a negative argument puts it in the past. Five
// seconds leave enough room for a slow run.
QVariantMap listenFile(qint64 secondsLeft) {
    return {{"expire", QDateTime::currentMSecsSinceEpoch() + secondsLeft * 1000}};
}

} // namespace

// Records count in milliseconds, also as text. The division drops the rest, so 61999 gives 61, and
// whatever would give 0, such as 999 or a missing value, is raised to 1.
TEST(SongTest, CountsInSecondsAndAtLeastOne) {
    for (const auto& [record, seconds] :
         {std::pair{QVariant(), 1u}, {0, 1u}, {999, 1u}, {61000, 61u}, {QVariant("61999"), 61u}})
        EXPECT_EQ(LQSong({{"length", record}}).length, seconds);
}

// Only the exact lower-case letter counts; "H", "hq", a number or nothing at all become 2. The way
// back does the same, with "l" for numbers out of range.
TEST(SongTest, KnowsQualitiesByTheirLetter) {
    const std::pair<QVariant, qint64> cases[] = {{"e", 0}, {"f", 1},  {"l", 2}, {"h", 3}, {"s", 4},
                                                 {"H", 2}, {"hq", 2}, {"", 2},  {3, 2},   {QVariant(), 2}};
    for (const auto& [letter, quality] : cases)
        EXPECT_EQ(LQSongListenFile({{"quality", letter}}).quality, quality)
            << letter.toString().toStdString();
    EXPECT_EQ(letterOfQuality(4), "s");
    EXPECT_EQ(letterOfQuality(5), "l");
    EXPECT_EQ(letterOfQuality(-1), "l");
}

// Fields absent from the new record fall back to their defaults, and a number as album name gives
// an empty one. Lyrics and the backup song stay, whether the key is null or missing.
TEST(SongTest, AnAnswerReplacesEverythingButLyricsAndTheBackup) {
    LQRemoteSong song(
        {{"songId", 7},
         {"albumName", "Numbers"},
         {"songStatus", 7},
         {"listenFiles", QVariantList{QVariantMap{{"quality", "h"}, {"listenFile", "u"}}, "no map"}},
         {"lyricInfo", QVariantMap{{"lyricId", 9}}},
         {"bakSong", QVariantMap{{"songId", 8}}}});
    ASSERT_EQ(song.listenFiles.size(), 2);
    EXPECT_EQ(song.listenUrlForQuality(LQQualityHigh), "u");
    EXPECT_EQ(song.copyState(), LQCopyRighting::noCopyright);

    song.updateWithDictionary({{"songId", 7}, {"lyricInfo", QVariant::fromValue(nullptr)}, {"albumName", 5}});
    EXPECT_EQ(song.copyId(), 7);
    EXPECT_EQ(song.albumName, QString());
    EXPECT_EQ(song.copyState(), 0u);
    EXPECT_TRUE(song.listenFiles.isEmpty());
    ASSERT_TRUE(song.lyricInfo && song.bakSong);
    EXPECT_EQ(song.lyricInfo->lyricId, 9u);
}

// Empty text has to become a null string, since callers can then use isNull to ask whether there
// is an address.
TEST(SongTest, AnAddressWithoutTextIsNone) {
    const LQRemoteSong song(
        {{"albumLogo", ""},
         {"listenFiles", QVariantList{QVariantMap{{"quality", "h"}, {"listenFile", ""}}}}});
    EXPECT_TRUE(song.listenUrlForQuality(LQQualityHigh).isNull());
    EXPECT_TRUE(song.albumLogo.isNull());
}

// The first entry decides even if a later one says otherwise. No files, or a first file without an
// expiry, count as expired.
TEST(SongTest, OnlyTheFirstAddressTellsWhetherTheyAreValid) {
    EXPECT_TRUE(LQRemoteSong().playURLHasExpired());
    const std::pair<QVariantList, bool> cases[] = {{{}, true},
                                                   {{listenFile(5), listenFile(-5)}, false},
                                                   {{listenFile(-5), listenFile(5)}, true},
                                                   {{QVariantMap()}, true}};
    for (const auto& [files, expired] : cases)
        EXPECT_EQ(LQRemoteSong({{"listenFiles", files}}).playURLHasExpired(), expired);
}

// The first h does not exist, so the lookup goes on to the second, at index 2. The letter e has a
// copy, yet its quality 0 is not offered among the available ones.
TEST(SongTest, AQualityWithoutACopyIsNone) {
    const LQRemoteSong song(
        {{"purviewRoleVOs", QVariantList{variant("l", true), variant("h", false), variant("h", true),
                                         variant("s", false), variant("e", true)}}});
    EXPECT_EQ(song.variantForQuality(3), &song.variants()[2]);
    EXPECT_EQ(song.variantForQuality(4), nullptr);
    EXPECT_EQ(song.availableQualities(), (QList<qint64>{2, 3}));
}

// The right for the present user is read from the record, while the original one follows from the
// two flags: payment alone gives 4, but with needVip also set the result is 3.
TEST(SongTest, RightsForAnybodyComeFromWhatTheCopyCosts) {
    const struct {
        bool vip, pay;
        qint64 original;
    } cases[] = {{false, false, 2}, {false, true, 4}, {true, true, 3}};
    for (const auto& [vip, pay, original] : cases) {
        const LQCopyOperationCondition condition({{"upgradeRole", 2}, {"needVip", vip}, {"needPay", pay}});
        EXPECT_EQ(condition.right, 2);
        EXPECT_EQ(condition.originalRight, original);
    }
}

// A copy is built from the stored record, then given the current song name. Other changes made
// since, like pinyin and favorite, are lost. A local song keeps its id and path, but not the
// removed mark.
TEST(SongTest, ACopyIsTheRecordWithTheSongsOwnNames) {
    LQRemoteSong remote({{"songId", 7}, {"songName", "seven"}, {"pinyin", "qi"}});
    remote.songName = "Seven";
    remote.pinyin = "changed";
    remote.favorite = true;
    const auto copy = std::dynamic_pointer_cast<LQRemoteSong>(remote.copy());
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->songName, "Seven");
    EXPECT_EQ(copy->pinyin, "qi");
    EXPECT_FALSE(copy->favorite);

    LQLocalSong local;
    local.audioId = 3;
    local.path = "/a.mp3";
    local.isRemoved = true;
    const auto localCopy = std::dynamic_pointer_cast<LQLocalSong>(local.copy());
    ASSERT_TRUE(localCopy);
    EXPECT_EQ(localCopy->audioId, 3);
    EXPECT_EQ(localCopy->path, "/a.mp3");
    EXPECT_FALSE(localCopy->isRemoved);
}

// A file address gets the prefix "img", so the page never sees a plain file address; web addresses
// pass unchanged. The length goes back to milliseconds, 61 to 61000, and an unknown artist appears
// only in the singer list, under a placeholder name.
TEST(SongTest, PagesGetALocalSongWithoutAccessToItsFiles) {
    LQLocalSong song;
    song.length = 61;
    song.albumLogo = "file:///music/img/a.png";
    QVariantMap page = song.toH5Dictionary();
    EXPECT_EQ(page["albumLogo"], "imgfile:///music/img/a.png");
    EXPECT_EQ(page["length"], 61000);
    EXPECT_FALSE(page.contains("artistName"));
    EXPECT_EQ(page["singerVOs"].toList().value(0).toMap()["artistName"], "未知艺人");
    song.albumLogo = "https://a/b.png";
    EXPECT_EQ(song.toH5Dictionary()["albumLogo"], song.albumLogo);
}
