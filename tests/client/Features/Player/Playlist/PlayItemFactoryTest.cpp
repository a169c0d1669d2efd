/*
 * Checks how LQSongToPlayItemFactory fills play items with an address, a length and a song, either
 * from a remote catalogue or from a downloaded file. The fixture stands in for the server: a test
 * puts records in the catalogue, and the factory's requests are answered from it and counted.
 * Answers come at once, so the results can be read as soon as the factory's call returns.
 */
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Playlist/LQSongToPlayItemFactory.h"

#include <QTemporaryFile>
#include <gmock/gmock.h>

using namespace testing;

namespace {

// A song that everybody may hear, at these qualities ("h" for high ...).
QVariantMap recordOf(qint64 songId, const QStringList& qualities) {
    // A quality appears both among the files and among the rights, and the two are linked only by
    // its name.
    QVariantList files, rights;
    for (const QString& quality : qualities) {
        files << QVariantMap{{"listenFile", QString("http://host/%1%2").arg(songId).arg(quality)},
                             {"quality", quality},
                             {"expire", 4.1e12}};
        rights << QVariantMap{
            {"quality", quality},
            {"isExist", true},
            {"operationVOs", QVariantList{QVariantMap{{"purpose", 1}, {"upgradeRole", 0}}}}};
    }
    return {{"songId", songId},
            {"songName", "A"},
            {"length", 200'000},
            {"listenFiles", files},
            {"purviewRoleVOs", rights}};
}

struct PlayItemFactoryTest : Test {
    // The function uses members declared after it, which works because it isn't called until a
    // test runs. A song without a record is left out of the answer, not reported as an error.
    LQRemoteSongDataCenter songs{[this](const QVariantMap& parameters, const auto& success, const auto&) {
        const QVariantList ids = parameters["songIds"].toList();
        // Notes how many songs each request asks for, so the list's size is the number of
        // requests.
        requests << ids.size();
        QVariantList records;
        for (const QVariant& id : ids) {
            if (const QVariantMap record = catalogue.value(id.toLongLong()); !record.isEmpty())
                records << record;
        }
        success(QVariantMap{{"songs", records}});
    }};
    LQSongToPlayItemFactory factory{songs};
    QHash<qint64, QVariantMap> catalogue;
    QList<qsizetype> requests;
};

PlayItemPtr itemOf(qint64 songId) {
    return std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Remote, songId);
}

} // namespace

TEST_F(PlayItemFactoryTest, PreparesWhatCanPlayInOneRequest) {
    catalogue = {{1, recordOf(1, {"l", "h", "s"})}, {2, recordOf(2, {"s"})}, {3, recordOf(3, {"e"})}};
    const PlayItems items{itemOf(1), itemOf(2), itemOf(3), itemOf(4), itemOf(0)};
    int completed = 0;
    factory.preparePlayItemsIfNeeded(items, [&] { ++completed; });
    EXPECT_EQ(completed, 1);
    // Five items make one request for four songs, as the item with identifier 0 is not asked for.
    EXPECT_THAT(requests, ElementsAre(4));
    EXPECT_EQ(items[0]->url, "http://host/1h"); // the preferred quality is the high one
    EXPECT_EQ(items[0]->prepareState(), LQAudioPlayItem::Prepared);
    // The record's length of 200000 is in milliseconds, the item's duration in seconds.
    EXPECT_EQ(items[0]->duration, 200);
    EXPECT_EQ(items[0]->song()->songName, "A");
    EXPECT_EQ(items[0]->userInfo["artistName"], "未知艺人");
    EXPECT_EQ(items[2]->url, "http://host/3e");
    // These are the song with only the "s" quality, the one without a record, and the one with
    // identifier 0. One failure doesn't spoil the others.
    for (const int unplayable : {1, 3, 4}) {
        EXPECT_EQ(items[unplayable]->prepareState(), LQAudioPlayItem::PrepareFailed) << unplayable;
        EXPECT_FALSE(items[unplayable]->isValid()) << unplayable;
    }

    // A prepared item needs no second request, but the block must still be called, or its caller
    // would wait for good.
    factory.preparePlayItemsIfNeeded({items[0]}, [&] { ++completed; }); // has all
    EXPECT_EQ(completed, 2);
    EXPECT_EQ(requests.size(), 1);
}

TEST_F(PlayItemFactoryTest, AnItemKnowsItsSongBeforeTheDetailsCome) {
    const PlayItemPtr item = itemOf(7);
    item->userInfo = {{"songId", 7}, {"songName", "B"}, {"albumName", "C"}, {"length", 12}};
    EXPECT_EQ(item->song()->songId, 7);
    EXPECT_EQ(item->song()->songName, "B");
    EXPECT_EQ(item->song()->albumName, "C");
    EXPECT_EQ(item->song()->length, 12);
    // A duration set on the item takes precedence over the 12 in userInfo, and song() shows it at
    // the next call.
    item->duration = 245;
    EXPECT_EQ(item->song()->length, 245);
}

TEST_F(PlayItemFactoryTest, PlaysTheFileOfASongThatIsHere) {
    QTemporaryFile file;
    // The flush matters because the import gets only the file's name, and would not see bytes
    // still in this object's buffer.
    ASSERT_TRUE(file.open() && file.write("sound") && file.flush());
    const auto remote = std::make_shared<LQRemoteSong>(recordOf(7, {"h"}));
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remote, file.fileName()));
    const auto local = LQLocalMusic::localSongBySongId(7);
    ASSERT_TRUE(local);

    const PlayItems items{itemOf(7),
                          std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Local, local->audioId),
                          std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Local, local->audioId + 1)};
    // Neither the remote item nor the local ones may cause a request: song 7 is found among the
    // downloads, and both items then share its path and song. The last identifier belongs to no
    // song, so that item fails.
    factory.preparePlayItemsIfNeeded(items, [] {});
    EXPECT_TRUE(requests.isEmpty());
    for (const PlayItemPtr& item : items.first(2)) {
        EXPECT_TRUE(item->isEqual(*items[1]));
        EXPECT_EQ(item->url, local->path);
        EXPECT_EQ(item->prepareState(), LQAudioPlayItem::Prepared);
        EXPECT_EQ(item->song(), local);
    }
    EXPECT_EQ(items[2]->prepareState(), LQAudioPlayItem::PrepareFailed);
    EXPECT_EQ(items[2]->song(), nullptr);

    LQSongPlaylist list;
    list.addAudioIdArray({local->audioId}, LQSongPlaylist::Tail);
    // Deleting the audio doesn't take the song out of a list. The entry stays at its index and can
    // be found by song identifier, but is marked as removed.
    LQLocalMusic::deleteAudioWithSong(local);
    const auto removed = std::dynamic_pointer_cast<LQLocalSong>(list.songWithSongId(7));
    ASSERT_TRUE(removed);
    EXPECT_TRUE(removed->isRemoved);
    EXPECT_EQ(removed->songName, "A");
    EXPECT_EQ(list.indexOfItemWithSong(removed), 0);
}
