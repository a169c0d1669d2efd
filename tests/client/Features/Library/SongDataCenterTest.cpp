#include "Library/LQRemoteSongDataCenter.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Song = LQRemoteSongDataCenter::Song;

Song songOf(qint64 id, const QString& address = "http://a/b.mp3",
            const QVariantList& rights = {QVariantMap()}) {
    return std::make_shared<LQRemoteSong>(
        QVariantMap{{"songId", id},
                    {"listenFiles", QVariantList{QVariantMap{{"listenFile", address}}}},
                    {"purviewRoleVOs", rights}});
}

// A gateway that answers when the test says so.
struct SongDataCenterTest : Test {
    struct Request {
        QVariantList songIds;
        LQHTTPManager::Success success;
        LQHTTPManager::Failure failure;

        void answer(const QVariantList& ids, const QString& name = {}) const {
            QVariantList songs;
            for (const QVariant& id : ids)
                songs << QVariantMap{{"songId", id}, {"songName", name}};
            success(QVariantMap{{"songs", songs}});
        }
        void answerAll() const { answer(songIds); }
    };

    // What came back: -1 before an answer, 0 for no song.
    qint64 ask(qint64 id, bool ignoreCache = false) {
        const auto answered = std::make_shared<qint64>(-1);
        center.songById(id, ignoreCache, [=](const Song& song) { *answered = song ? song->songId : 0; });
        if (*answered < 0 && !requests.isEmpty())
            requests.last().answerAll();
        return *answered;
    }

    QList<Request> requests;
    LQRemoteSongDataCenter center{
        [this](const QVariantMap& parameters, const auto& success, const auto& failure) {
            requests << Request{parameters["songIds"].toList(), success, failure};
        }};
};

} // namespace

TEST_F(SongDataCenterTest, AsksOnceForASong) {
    EXPECT_EQ(ask(7), 7);
    EXPECT_EQ(ask(7), 7);
    EXPECT_EQ(requests.size(), 1);
    EXPECT_EQ(ask(7, true), 7);
    EXPECT_EQ(requests.size(), 2);
    center.clearCacheById(7);
    EXPECT_EQ(ask(7), 7);
    EXPECT_EQ(requests.size(), 3);
    EXPECT_EQ(ask(0), 0);
    EXPECT_EQ(requests.size(), 3);
}

TEST_F(SongDataCenterTest, AnotherSongIsNoAnswerButRemembered) {
    qint64 answered = -1;
    center.songById(7, [&](const Song& song) { answered = song ? song->songId : 0; });
    requests[0].answer({8});
    EXPECT_EQ(answered, 0);
    EXPECT_EQ(ask(8), 8);
    EXPECT_EQ(requests.size(), 1);
}

TEST_F(SongDataCenterTest, ManySongsAreOneAnswerWhateverFails) {
    QList<qint64> ids{0, -5};
    for (qint64 id = 1; id <= 250; ++id)
        ids << id;
    QList<qsizetype> answers;
    const auto count = [&](const QHash<qint64, Song>& songs) { answers << songs.size(); };
    center.songByIdArray(ids, count);
    ASSERT_EQ(requests.size(), 3);
    EXPECT_EQ(requests[0].songIds.size(), 100);
    EXPECT_EQ(requests[1].songIds.size(), 100);
    EXPECT_EQ(requests[2].songIds.size(), 50);
    requests[2].answerAll();
    requests[1].failure({});
    EXPECT_TRUE(answers.isEmpty());
    requests[0].answerAll();
    EXPECT_THAT(answers, ElementsAre(150));

    center.songByIdArray({1, 250}, count); // known by now
    center.songByIdArray({0, -5}, count);
    center.songByIdArray({}, count); // never answered
    EXPECT_THAT(answers, ElementsAre(150, 2, 0));
    EXPECT_EQ(requests.size(), 3);
}

TEST_F(SongDataCenterTest, AnAnswerForTheUserBeforeIsNotKept) {
    QString name;
    center.songById(7, [&](const Song& song) { name = song->songName; });
    center.clearCache();
    requests[0].answer({7}, "before");
    EXPECT_EQ(name, "before");
    EXPECT_EQ(ask(7), 7);
    EXPECT_EQ(requests.size(), 2);
}

TEST_F(SongDataCenterTest, WhatWasRefusedToTheUserBeforeIsAskedOnceMore) {
    QList<qint64> answers;
    center.songById(7, [&](const Song& song) { answers << (song ? song->songId : 0); });
    center.clearCache();
    requests[0].failure({});
    ASSERT_EQ(requests.size(), 2);
    EXPECT_TRUE(answers.isEmpty());
    requests[1].failure({});
    EXPECT_THAT(answers, ElementsAre(0));
}

TEST_F(SongDataCenterTest, ARecordWithoutAddressesOrRightsTellsTooLittle) {
    center.storeSongs({songOf(1), songOf(2, ""), songOf(3, "http://a/b.mp3", {})});
    center.storeSongs({songOf(1, "", {})});
    EXPECT_EQ(ask(1), 1);
    EXPECT_TRUE(requests.isEmpty());
    EXPECT_EQ(ask(2), 2);
    EXPECT_EQ(ask(3), 3);
    EXPECT_EQ(requests.size(), 2);
}

TEST_F(SongDataCenterTest, KeepsTwoThousandSongs) {
    for (qint64 id = 1; id <= 2001; ++id) {
        center.storeSongs({songOf(id)});
        if (id == 2000)
            ask(1); // used again, so the second is the oldest
    }
    EXPECT_EQ(ask(1), 1);
    EXPECT_TRUE(requests.isEmpty());
    EXPECT_EQ(ask(2), 2);
    EXPECT_EQ(requests.size(), 1);
}
