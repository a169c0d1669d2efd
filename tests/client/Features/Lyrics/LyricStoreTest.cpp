#include "../Player/Service/PlayerFixture.h"
#include "FileServer.h"
#include "Library/Database/LQDBManager.h"
#include "Store/LQLyricDataSource.h"
#include "Store/LQLyricManager.h"

#include <QDir>

using namespace testing;

namespace {

struct LyricStoreTest : GatewayFixture {
    LyricStoreTest() { EXPECT_FALSE(musicDatabase().execUpdate("delete from lyric_info").error); }

    LQLyricInfoModel request(int songId, qint64 lyricId, qint64 type) const {
        return {.lyricId = lyricId,
                .songId = songId,
                .lyricType = type,
                .lyricUrl =
                    QString::fromStdString(service_.baseUrl()) + "/lyrics/" + QString::number(songId)};
    }
    static LyricPtr fetch(const LQLyricInfoModel& request,
                          LQLyricFetcherOptions options = LQLyricFetcherOptionSongId |
                                                          LQLyricFetcherOptionDownload) {
        int answers = 0;
        LyricPtr lyric;
        LQLyricManager::instance().fetchLyric(request, options, [&](const auto& answer) {
            ++answers;
            lyric = answer ? answer->parsedLyricData : nullptr;
        });
        EXPECT_TRUE(QTest::qWaitFor([&] { return answers > 0; }, 20'000));
        QTest::qWait(20);
        EXPECT_EQ(answers, 1);
        return lyric;
    }
    size_t downloads() { return service_.requests("/lyrics/").size(); }
};

} // namespace

TEST_F(LyricStoreTest, KeepsFilesForTheRunAndDownloadsThemAgainAfterIt) {
    for (const auto& [songId, type] :
         {std::pair(1005, LyricTypeTrc), std::pair(1002, LyricTypeXTrc), std::pair(1004, LyricTypeTxt)}) {
        SCOPED_TRACE(type);
        service_.clearRequests();
        const LQLyricInfoModel song = request(songId, 123, type);
        const QString file = LQLyricManager::diskPath(123, songId);
        EXPECT_TRUE(file.endsWith("/Caches/lyrics/202cb962ac59075b964b07152d234b70"));

        for (const size_t expected : {1, 1}) {
            const LyricPtr lyric = fetch(song);
            ASSERT_TRUE(lyric);
            EXPECT_EQ(lyric->lrcType, type);
            EXPECT_FALSE(lyric->allText.isEmpty());
            EXPECT_EQ(downloads(), expected);
        }
        EXPECT_TRUE(QDir(QFileInfo(file).path()).removeRecursively());
        EXPECT_TRUE(fetch(song));
        EXPECT_EQ(downloads(), 2);
    }
}

TEST_F(LyricStoreTest, TakesNoErrorPageForALyric) {
    EXPECT_FALSE(fetch(request(1012, 7, LyricTypeLrc)));
    EXPECT_EQ(downloads(), 1);
    EXPECT_FALSE(QFile::exists(LQLyricManager::diskPath(7, 1012)));
    EXPECT_TRUE(LQLyricDBInterface::lookupLyrics(1012, {}).isEmpty());

    service_.setFault("/lyrics/", {.status = 404});
    EXPECT_FALSE(fetch(request(1005, 8, LyricTypeTrc)));
    service_.clearFaults();
    EXPECT_TRUE(fetch(request(1005, 8, LyricTypeTrc)));
}

TEST_F(LyricStoreTest, FetchesTheLastSongsFirst) {
    test::FileServer stuck, slow;
    int answers = 0;
    const auto ask = [&](test::FileServer& server, int songId, int64_t stallAt) {
        const std::string path = '/' + std::to_string(songId);
        server.put(path, {.bytes = "[00:01.00]a\n[00:02.00]b\n[00:03.00]c\n", .stallAt = stallAt});
        const LQLyricInfoModel song{
            .lyricId = songId, .songId = songId, .lyricUrl = QString::fromStdString(server.address(path))};
        LQLyricManager::instance().fetchLyric(song, LQLyricFetcherOptionDownload,
                                              [&](const auto&) { ++answers; });
    };
    ask(stuck, 1, 0); // with the third, as many as are fetched at once
    ask(stuck, 2, 0);
    for (const int songId : {3, 4, 5})
        ask(slow, songId, 0);
    slow.release();
    EXPECT_TRUE(QTest::qWaitFor([&] { return answers == 3; }, 20'000));
    std::vector<std::string> order;
    for (const auto& request : slow.requests())
        order.push_back(request.path);
    EXPECT_THAT(order, ElementsAre("/3", "/5", "/4"));
    stuck.release();
    EXPECT_TRUE(QTest::qWaitFor([&] { return answers == 5; }, 20'000));
}

TEST_F(LyricStoreTest, TakesTheBestStoredLyricThatCanBeRead) {
    const auto store = [](qint64 lyricId, qint64 type, qint64 status, const QByteArray& text) {
        const LQLyricInfoModel model{.lyricId = lyricId,
                                     .songId = 5,
                                     .lyricType = type,
                                     .usingStatus = status,
                                     .lyricUrl = "it's",
                                     .diskFilePath = LQLyricManager::diskPath(lyricId, 5)};
        QFile file(model.diskFilePath);
        EXPECT_TRUE(text.isEmpty() || (file.open(QIODevice::WriteOnly) && file.write(text) > 0));
        EXPECT_TRUE(LQLyricDBInterface::saveLyric(model));
    };
    const QByteArray lines = "[00:01.00]a\n[00:02.00]b\n[00:03.00]c\n[00:04.00]d\n";
    const auto typeOf = [](const LyricPtr& lyric) { return lyric ? lyric->lrcType : LyricTypeNone; };
    const LQLyricInfoModel song{.lyricId = 12, .songId = 5};

    EXPECT_EQ(typeOf(fetch(song, LQLyricFetcherOptionSongId)), LyricTypeNone);
    store(11, LyricTypeXTransLrc, 0, lines);
    store(12, LyricTypeLrc, 1, lines);
    store(13, LyricTypeXTrc, 1, {});
    EXPECT_EQ(typeOf(fetch(song, LQLyricFetcherOptionSongId)), LyricTypeXTransLrc);
    EXPECT_EQ(typeOf(fetch(song, LQLyricFetcherOptionLyricId)), LyricTypeLrc);
    EXPECT_EQ(typeOf(fetch(song, LQLyricFetcherOptionSongId | LQLyricFetcherOptionPreferUsing)),
              LyricTypeLrc);
    EXPECT_EQ(typeOf(fetch(song, {})), LyricTypeNone);

    // Lyrics without an identifier don't share a file.
    EXPECT_NE(LQLyricManager::diskPath(0, 5), LQLyricManager::diskPath(0, 6));
}

namespace {

struct LyricDataSourceTest : PlayerFixture {
    static LyricPtr lyric(const QString& text) {
        Lyric lyric{.lrcType = LyricTypeLrc,
                    .sentences = {{.timeStamp = 1000, .duration = 4000, .text = text},
                                  {.timeStamp = 5000, .duration = 5000, .text = text + "!"}}};
        return std::make_shared<const Lyric>(lyric);
    }
    QHash<qint64, LQLyricDataSource::Answer> answers;
    int requests = 0;
    LQLyricDataSource source{[this](qint64 songId, const auto& answer) {
                                 answers[songId] = answer;
                                 ++requests;
                             },
                             nullptr};
};

} // namespace

TEST_F(LyricDataSourceTest, KeepsTheLyricOfTheSongThatWasAskedForLast) {
    source.fetchAndUpdateLyricForSongId(1);
    source.fetchAndUpdateLyricForSongId(2);
    EXPECT_EQ(source.loadStatus(), LQLyricDataSource::Loading);
    answers[2](lyric("B"));
    answers[1](lyric("A"));
    EXPECT_EQ(source.loadStatus(), LQLyricDataSource::Loaded);
    EXPECT_EQ(source.lyricData()->sentences.first().text, "B");

    source.fetchAndUpdateLyricForSongId(0);
    EXPECT_EQ(source.loadStatus(), LQLyricDataSource::None);
    EXPECT_EQ(answers.size(), 2);
}

TEST_F(LyricDataSourceTest, AsksAgainForALyricThatWasNotToBeHad) {
    source.bindMainPlayer();
    player.playWithSongIds({"1001"}, "mainlist");
    ASSERT_TRUE(QTest::qWaitFor([&] { return requests == 1; }));
    answers[1001](nullptr);
    playing();
    ASSERT_TRUE(QTest::qWaitFor([&] { return requests == 2; }));
    answers[1001](lyric("A"));
    EXPECT_EQ(source.loadStatus(), LQLyricDataSource::Loaded);
}

TEST_F(LyricDataSourceTest, TicksOnlyWhileAWatchedLyricPlays) {
    int ticks = 0;
    QObject::connect(&source, &LQLyricDataSource::tick, [&] { ++ticks; });
    const auto ticksIn = [&](int ms) {
        ticks = 0;
        QTest::qWait(ms);
        return ticks;
    };
    source.bindMainPlayer();
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    ASSERT_TRUE(QTest::qWaitFor([&] { return requests == 1; }));
    source.setWatched(true);
    EXPECT_EQ(ticksIn(150), 0); // still loading
    EXPECT_EQ(requests, 1);     // though the song was announced again when it was prepared
    answers[1001](lyric("A"));
    engine->say(tonvale::player_message::playing); // a second report
    ticks = 0;
    const QDeadlineTimer soonest(350); // for ten at 20 a second
    ASSERT_TRUE(QTest::qWaitFor([&] { return ticks >= 10; }));
    EXPECT_TRUE(soonest.hasExpired());

    engine->position = 5000;
    EXPECT_EQ(source.sentenceForCurrTimestamp()->text, "A!");
    player.seek(0.05); // of 48 seconds
    EXPECT_EQ(source.sentenceForCurrTimestamp()->text, "A");

    source.setWatched(false);
    EXPECT_EQ(ticksIn(150), 0);
    source.setWatched(true);
    player.pause();
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("pause"); }));
    engine->say(tonvale::player_message::paused);
    ASSERT_FALSE(player.isPlaying());
    EXPECT_EQ(ticksIn(150), 0);
    engine->say(tonvale::player_message::seekDone); // by the desktop's own slider, say
    EXPECT_EQ(ticks, 1);
}
