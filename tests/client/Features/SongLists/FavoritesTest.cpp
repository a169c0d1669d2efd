/*
 * Drives the global LQSongCollectService against a service running in the same process. Tests
 * queue the sync pages that the gateway gives next, call the client, spin the event loop until a
 * callback has run, and then compare the returned ids with the versions asked from and the values
 * on disk. The service, the client's global object and the signed-in user outlive a single test,
 * so the fixture resets faults and gateway, and each fixture test signs in under user ids of its
 * own. The last test looks at the favorite button alone.
 */
#include "SongLists/LQFavoriteButton.h"
#include "SongLists/LQSongCollectService.h"

#include "Account/LQUser.h"
#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Storage/LQStorage.h"
#include "platform/NotificationCenter.h"

#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using service::GatewayAnswer;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// Names the sync call both for queuing answers and for looking up the calls that came in.
const char* const syncApi = "wexo.nimbara.fav.songfavoriteservice.syncsongs";

// Builds one successful sync page from pairs of op and song. As the tests below show, op 0 and 1
// put a song at the front and 2 takes it out. The client goes on asking while eof is false and
// maxUsn moves forward.
GatewayAnswer news(const std::vector<std::pair<int, int>>& entries, int maxUsn, bool eof) {
    QJsonArray list;
    for (const auto& [op, song] : entries)
        list.append(QJsonObject{{"op", op}, {"songId", song}});
    return GatewayAnswer::success(QJsonObject{{"list", list}, {"maxUsn", maxUsn}, {"eof", eof}});
}

class FavoritesTest : public testing::Test {
protected:
    // The member initializers further down have run by the time this body starts, so gateway is
    // already bound when it is reset.
    FavoritesTest() {
        VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service().baseUrl())));
        service().clearFaults();
        gateway.reset();
    }

    // A user that the service and this machine know nothing of yet.
    void signIn(const QString& user, const QVariantList& held = {}, int version = 5) {
        // The list and its version are stored before the user changes, so they are there whenever
        // the client first reads them for this user. Storage is kept per user id, which is why the
        // id is part of its name.
        LQStorage storage = LQStorage::storageForName(u"favorite.songid@"_s + user);
        storage.setObject(held, u"ids"_s);
        storage.setObject(version, u"v"_s);
        LQUser::currentUser().updateWithDictionary({{u"userId"_s, user}});
    }

    // Reads the disk directly, past whatever the client holds in memory.
    static QVariant stored(const QString& user, const QString& key) {
        return LQStorage::storageForName(u"favorite.songid@"_s + user).objectForKey(key);
    }

    // Turns the callback into a return value. If nothing comes within ten seconds the test is
    // marked as failed and goes on with an empty list.
    QList<qint64> favorites(const std::optional<QList<qint64>>& among = {}) {
        std::optional<QList<qint64>> answer;
        lists.fetchFavoriteSongIds(among, [&](const QList<qint64>& ids) { answer = ids; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return answer.has_value(); }, 10'000));
        return answer.value_or(QList<qint64>());
    }

    // Lists the usn of the recorded sync calls in order, which shows both how many calls were made
    // and where each began.
    QList<int> askedFrom() const {
        QList<int> versions;
        for (const auto& call : gateway.calls(syncApi))
            versions << call.model["usn"].toInt();
        return versions;
    }

    // Built at first use and then shared by the fixture's tests until the program ends.
    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    service::Gateway& gateway = service().gateway();
    LQSongCollectService& lists = LQSongCollectService::globalService();
};

} // namespace

TEST_F(FavoritesTest, CatchUpWithTheService) {
    signIn(u"1"_s, {3, 4});
    // Applied in order to 3, 4: 9 goes to the front, 4 is already held and keeps its place, 3
    // leaves, 8 goes to the front, and taking out 77 changes nothing. That leaves 8, 9, 4.
    gateway.answerNext(syncApi,
                       news({{1, 9}, {1, 4}, {2, 3}, {0, 8}, {2, 77}}, 5, false)); // no progress: the end
    EXPECT_THAT(favorites(), ElementsAre(8, 9, 4));
    // One call, although eof was false: maxUsn 5 is the version that was asked from, and going on
    // would repeat the same question forever.
    EXPECT_THAT(askedFrom(), ElementsAre(5));

    // Version 6 is progress without an end, so a second call follows from 6, and its eof stops the
    // round at 7.
    gateway.answerNext(syncApi, news({{1, 1}}, 6, false));
    gateway.answerNext(syncApi, news({{1, 2}}, 7, true));
    // With a list to choose from, the answer keeps the order of the question: 4 before 1, although
    // 1 stands before 4 in the favorites. 7 is not a favorite and drops out.
    EXPECT_THAT(favorites(QList<qint64>{7, 4, 1}), ElementsAre(4, 1));
    EXPECT_THAT(askedFrom(), ElementsAre(5, 5, 6));
    EXPECT_EQ(stored(u"1"_s, u"v"_s), 7);
    EXPECT_EQ(stored(u"1"_s, u"ids"_s), (QVariantList{2, 1, 8, 9, 4}));
}

TEST_F(FavoritesTest, StayWithoutANetworkAndStartAnewWhenTheServiceSaysSo) {
    signIn(u"2"_s, {3, 4});
    // A failed sync is no error to the caller: the held ids are the answer, and the version stays
    // at 5 for the next attempt.
    service().setFault("/gw", {.status = 500});
    EXPECT_THAT(favorites(), ElementsAre(3, 4));
    EXPECT_THAT(favorites(), ElementsAre(3, 4));
    EXPECT_EQ(stored(u"2"_s, u"v"_s), 5);

    service().clearFaults();
    gateway.answerNext(syncApi, GatewayAnswer::failure("FAIL_BIZ_USN", "unknown version"));
    // This page stays queued through the fetches below until the faults are cleared. The refused
    // call itself still answers with the old list.
    gateway.answerNext(syncApi, news({{1, 6}}, 1, true));
    EXPECT_THAT(favorites(), ElementsAre(3, 4));
    service().setFault("/gw", {.status = 503}); // before it has told anything anew
    EXPECT_THAT(favorites(), ElementsAre(3, 4));
    // A change of user and back makes the client read the list again, so 3 and 4 must not have
    // been wiped from storage when the service refused the version.
    LQUser::currentUser().updateWithDictionary({{u"userId"_s, u"other"_s}});
    EXPECT_THAT(favorites(), ElementsAre());
    LQUser::currentUser().updateWithDictionary({{u"userId"_s, u"2"_s}});
    EXPECT_THAT(favorites(), ElementsAre(3, 4)) << "from the disk";
    service().clearFaults();
    // The new page replaces the old list instead of adding to it, so 3 and 4 are gone.
    EXPECT_THAT(favorites(), ElementsAre(6));
    EXPECT_EQ(askedFrom().back(), 0);
}

TEST_F(FavoritesTest, BelongToOneUser) {
    signIn(u"3"_s, {3});
    gateway.answerNext(syncApi, news({{1, 33}}, 6, false)); // for user 3, who has gone when it comes
    gateway.answerNext(syncApi, news({{1, 44}}, 6, true));
    std::optional<QList<qint64>> answer;
    lists.fetchFavoriteSongIds({}, [&](const QList<qint64>& ids) { answer = ids; });
    // The user changes while the call for user 3 is still open. The waiting callback then gets the
    // list of user 4, with 44 put before 4.
    signIn(u"4"_s, {4});
    EXPECT_TRUE(QTest::qWaitFor([&] { return answer.has_value(); }));
    EXPECT_THAT(answer.value_or(QList<qint64>()), ElementsAre(44, 4));
    // The first page was not the last one, yet no call from version 6 follows. The second 5 is the
    // call for user 4.
    EXPECT_THAT(askedFrom(), ElementsAre(5, 5)) << "nobody is there to ask the rest for";

    // Without a user id there are no favorites, neither in the list nor for a single song.
    LQUser::currentUser().updateWithDictionary({});
    EXPECT_THAT(favorites(), ElementsAre());
    EXPECT_FALSE(lists.isFavorite(4));
}

TEST_F(FavoritesTest, WhatOneUserBeganDoesNotReachTheNext) {
    signIn(u"7"_s);
    // Unset means that no callback has run yet, which keeps a missing answer apart from a reported
    // failure.
    std::optional<bool> favoured, told, songs;
    lists.setFavorite(true, {9}, true, [&](bool succeeded) { favoured = succeeded; });
    lists.queryMySongCollect([&](bool succeeded, const QVariantList&) { told = succeeded; });
    lists.querySongIds(u"1"_s, [&](bool succeeded, const QStringList&) { songs = succeeded; });
    // The event loop has not run since the three calls, so the user changes before an answer can
    // be handled.
    signIn(u"8"_s);
    EXPECT_TRUE(QTest::qWaitFor([&] { return favoured && told && songs; }));
    EXPECT_EQ(favoured, false);
    EXPECT_EQ(told, false);
    EXPECT_EQ(songs, false);
    // The change was dropped before it was sent; otherwise song 9 could have ended up with user 8.
    EXPECT_TRUE(gateway.calls("wexo.nimbara.fav.songfavoriteservice.favoritesong").empty());
}

TEST_F(FavoritesTest, ChangeAndTellOfIt) {
    signIn(u"5"_s);
    // Empty pages at the version already held leave the list alone, so what is seen below comes
    // from the changes.
    for (int i = 0; i < 2; ++i)
        gateway.answerNext(syncApi, news({}, 5, true));
    QVariantMap told;
    QObject listener;
    platform::NotificationCenter::defaultCenter().addObserver(&listener, LQFavoriteSongDidChangeNotification,
                                                              [&](const auto& note) {
                                                                  told = note.userInfo;
                                                                  // Asked from within the notification, to show that
                                                                  // the new state is in place before observers hear of
                                                                  // it.
                                                                  told[u"state"_s] = lists.isFavorite(5);
                                                              });
    const auto change = [&](bool favorite, const QList<qint64>& songs) {
        std::optional<bool> done;
        lists.setFavorite(favorite, songs, true, [&](bool succeeded) { done = succeeded; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return done.has_value(); }));
        return done.value_or(false);
    };
    EXPECT_TRUE(change(true, {5, 7}));
    // For a change of several songs the id is -1, as no single song could stand for it.
    EXPECT_EQ(told, (QVariantMap{{u"id"_s, -1}, {u"favorite"_s, true}, {u"state"_s, true}}));
    // The call succeeds but its status is false, which counts as a failed change: 5 stays in the
    // list.
    gateway.answerNext("wexo.nimbara.fav.songfavoriteservice.unfavoritesong",
                       GatewayAnswer::success(QJsonObject{{"status", false}}));
    EXPECT_FALSE(change(false, {5}));
    gateway.answerNext(syncApi, news({}, 5, true));
    // The songs were put to the front one after the other, first 5 and then 7.
    EXPECT_THAT(favorites(), ElementsAre(7, 5));
    // A change without songs is reported as failed.
    EXPECT_FALSE(change(true, {}));
}

TEST_F(FavoritesTest, ASongKeepsItsLastChangeWhenAnEarlierAnswerIsLate) {
    signIn(u"10"_s);
    // Delays just the call that adds, so that a removal sent at the same time would overtake it.
    service().setFault("/gw/wexo.nimbara.fav.songfavoriteservice.favoritesong",
                       {.delay = std::chrono::milliseconds(500)});
    gateway.answerNext("wexo.nimbara.fav.songfavoriteservice.unfavoritesong",
                       GatewayAnswer::failure("FAIL_SYS_BUSY", "busy"));
    QStringList ends;
    const auto change = [&](bool favorite, const QList<qint64>& songs) {
        // The song list and the flag are captured by value because the callback runs after this
        // lambda has returned.
        lists.setFavorite(favorite, songs, true, [&ends, favorite, songs](bool succeeded) {
            ends << u"%1 %2 %3"_s.arg(songs[0]).arg(favorite).arg(succeeded);
        });
    };
    change(true, {5});
    change(false, {5}); // fails, and the next is sent all the same
    // Shares song 5 with the changes before it and so has to wait for them, though its first song
    // is 7.
    change(false, {7, 5});
    EXPECT_TRUE(QTest::qWaitFor([&] { return ends.size() == 3; }, 10'000));
    // Song, wanted state, success. If the changes were sent together, the delayed "5 1 1" would
    // come last.
    EXPECT_THAT(ends, ElementsAre(u"5 1 1"_s, u"5 0 0"_s, u"7 0 1"_s));
    EXPECT_FALSE(lists.isFavorite(5));
}

TEST_F(FavoritesTest, ABurstOfClicksTogglesEachSongOnce) {
    signIn(u"9"_s, {7});
    for (int i = 0; i < 3; ++i)
        gateway.answerNext(syncApi, news({}, 5, true));
    EXPECT_THAT(favorites(), ElementsAre(7));
    QStringList toggled;
    // Four clicks without a turn of the event loop between them. The further clicks on 5 arrive
    // while its first toggle is open and do not switch it back.
    for (const qint64 song : {5, 5, 7, 5})
        lists.toggleFavorite(song, true, [&toggled, song](bool isFavorite) {
            toggled << u"%1 %2"_s.arg(song).arg(isFavorite);
        });
    ASSERT_TRUE(QTest::qWaitFor([&] { return lists.isFavorite(5) && !lists.isFavorite(7); }));
    // The callback gets the state from before the toggle: 7 was a favorite and 5 was not. The
    // order between the two songs is left open.
    EXPECT_THAT(toggled, UnorderedElementsAre(u"7 1"_s, u"5 0"_s));
}

TEST_F(FavoritesTest, SongListsComeFromTheService) {
    signIn(u"6"_s);
    // Chains two queries: the id of the first list, then the songs of that list. An empty answer
    // gives an empty id instead of a failure here.
    const auto songsOfTheFirst = [&] {
        std::optional<QStringList> found;
        lists.queryMySongCollect([&](bool, const QVariantList& all) {
            lists.querySongIds(all.value(0).toMap()[u"listId"_s].toString(),
                               [&](bool, const QStringList& songs) { found = songs; });
        });
        EXPECT_TRUE(QTest::qWaitFor([&] { return found.has_value(); }));
        return found.value_or(QStringList());
    };
    EXPECT_THAT(songsOfTheFirst(), ElementsAre(u"1001"_s, u"1006"_s, u"1010"_s, u"1021"_s));
    // Song ids may come as number, text or object with a songId. Entries without an id, such as
    // the empty object and null, are skipped.
    const QJsonArray inAnyForm{1001, "1006", QJsonObject{{"songId", 1010}}, QJsonObject(), QJsonValue()};
    gateway.answerNext(
        "wexo.nimbara.music.list.collectservice.getcollectdetail",
        GatewayAnswer::success(QJsonObject{{"collectDetail", QJsonObject{{"allSongs", inAnyForm}}}}));
    EXPECT_THAT(songsOfTheFirst(), ElementsAre(u"1001"_s, u"1006"_s, u"1010"_s));

    bool answered = false;
    // Takes over the success flag, so a failed answer lets the wait run out and fails the test.
    lists.queryMyFavSongCollect([&](bool succeeded, const QVariantList&) { answered = succeeded; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return answered; }));
    // The user id is text in the client but has to go out as the number 6; the text "6" would not
    // be equal.
    for (const char* api : {"wexo.nimbara.music.list.collectservice.getcollectbyuser",
                            "wexo.nimbara.fav.favoriteservice.getfavorites"})
        EXPECT_EQ(gateway.calls(api).at(0).model["userId"], QJsonValue(6)) << api;
}

// The button names the action a click would take, not the present state: "add" while the song is
// no favorite, "remove" once it is.
TEST(FavoriteButton, SaysWhatItWouldDo) {
    LQFavoriteButton button;
    const QColor resting = button.titleColor();
    EXPECT_EQ(button.accessibleName(), u"收藏"_s);
    button.setFavorite(true);
    EXPECT_EQ(button.toolTip(), u"取消收藏"_s);
    EXPECT_NE(button.titleColor(), resting);
}
