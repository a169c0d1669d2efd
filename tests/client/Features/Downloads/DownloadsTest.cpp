/*
 * Runs the download manager against a development service in the same process, with a Library in
 * memory for the stored songs and tasks. Faults slow down, cut or refuse answers, so that a
 * passing state lasts long enough to be seen. Since the manager works asynchronously, a test adds
 * songs, waits for the expected list of statuses and then compares imported bytes, remaining rows
 * and the requests that arrived. A finished song leaves the list, so waiting for an empty list
 * means waiting for the end.
 */
#include "Downloads/LQSongDownloadManager.h"
#include "Downloads/SongFilePath.h"

#include "Account/LQUser.h"
#include "DevelopmentService.h"
#include "Files.h"
#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/LQHTTPManager.h"
#include "platform/NotificationCenter.h"

#include <QDir>
#include <QFile>
#include <QTest>
#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A library in memory, which outlives the manager as the real one does.
struct Library {
    std::mutex mutex;
    std::map<qint64, qint64> rows; // song, quality
    std::map<qint64, std::string> songs;
    std::map<qint64, QString> fileNames;
    bool refuses = false;
};

// Holds the Library by reference, so a second manager over the same Library finds what the first
// one left. That is how the tests stage a restart.
class Needs : public SongDownloadNeeds {
public:
    explicit Needs(Library& library) : library_(library) {}

    // An error ends in the completion too, with an empty map, so the manager sees a failed answer
    // as songs without a record.
    void songsByIds(const QList<qint64>& ids, std::function<void(const Songs&)> completion) override {
        LQHTTPManager::manager().GET(
            u"wexo.nimbara.music.songservice.getsongs"_s,
            {{u"songIds"_s, QVariantList(ids.begin(), ids.end())}},
            [completion](const QVariant& data) {
                Songs songs;
                for (const QVariant& record : data.toMap()[u"songs"_s].toList()) {
                    const auto song = std::make_shared<LQRemoteSong>(record.toMap());
                    songs[song->songId] = song;
                }
                completion(songs);
            },
            [completion](const LQError&) { completion({}); });
    }
    bool isLocal(qint64 id) override {
        const std::lock_guard lock(library_.mutex);
        return library_.songs.contains(id);
    }
    // Copies the bytes at once, as the tests expect the download folder to be empty afterwards.
    // False, for a refusal or an unreadable file, has to make the task a failed one.
    bool importSong(const std::shared_ptr<LQRemoteSong>& song, const QString& path) override {
        QFile file(path);
        const std::lock_guard lock(library_.mutex);
        if (library_.refuses || !file.open(QIODevice::ReadOnly))
            return false;
        library_.songs[song->songId] = file.readAll().toStdString();
        library_.fileNames[song->songId] = QFileInfo(path).fileName();
        return true;
    }
    Qualities unfinished() override {
        const std::lock_guard lock(library_.mutex);
        return {library_.rows.begin(), library_.rows.end()};
    }
    void save(const Qualities& tasks) override {
        const std::lock_guard lock(library_.mutex);
        for (const auto& [id, quality] : tasks)
            library_.rows[id] = quality;
    }
    void forget(qint64 id) override {
        const std::lock_guard lock(library_.mutex);
        library_.rows.erase(id);
    }
    void forgetAll() override {
        const std::lock_guard lock(library_.mutex);
        library_.rows.clear();
    }

private:
    Library& library_;
};

class DownloadsTest : public testing::Test {
protected:
    // The service is shared by the tests, so what the last one left is cleared. The observer is
    // registered before start(), so that told holds the new manager's changes from the first.
    DownloadsTest() {
        VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service().baseUrl())));
        service().clearFaults();
        service().clearRequests();
        LQUser::currentUser().updateWithDictionary({{u"userId"_s, u"1"_s}});
        platform::NotificationCenter::defaultCenter().addObserver(
            &listener, LQSongDownloadStatusChangedNotification, [this](const auto& note) {
                told << std::pair(note.userInfo[u"songId"_s].toInt(), note.userInfo[u"status"_s].toInt());
            });
        start();
    }

    // The assignment builds the new manager before it destroys the old one, so a test that
    // restarts calls manager.reset() first.
    void start() { manager = std::make_unique<LQSongDownloadManager>(std::make_unique<Needs>(library)); }

    void add(const QList<qint64>& ids) {
        QList<LQSongDownloadManager::SongIdAndQuality> songs;
        for (const qint64 id : ids)
            songs << std::pair(id, LQQualityHigh);
        manager->addTasks(songs);
        ASSERT_TRUE(QTest::qWaitFor([&] { return manager->allTaskNodes().size() >= ids.size(); }));
    }

    QList<int> statuses() const {
        QList<int> all;
        for (const auto& node : manager->allTaskNodes())
            all << int(node->taskStatus);
        return all;
    }

    // Compares in list order: 1001 waits, 1003 loads, 1004 is paused and 1006 has failed; 1005,
    // done, is seen only in told. Song numbers begin at 1001 too: in a pair of told the song comes
    // first, the status second.
    bool waitFor(const QList<int>& expected) {
        return QTest::qWaitFor([&] { return statuses() == expected; }, 20'000);
    }

    static std::string song(int id) {
        return service::readFile("audio", std::to_string(id) + "-high.mp3")->content;
    }

    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    Library library;
    QObject listener;
    QList<std::pair<int, int>> told;
    std::unique_ptr<LQSongDownloadManager> manager;
};

} // namespace

TEST(SongFilePath, NamesOneFile) {
    const auto name = [](const char* singers, const char* song, const char* format = "") {
        return SongFilePath::fileName(QString::fromUtf8(singers), QString::fromUtf8(song),
                                      QString::fromUtf8(format));
    };
    EXPECT_EQ(name("A/B", "C"), u"A+B-C.mp3"_s);
    EXPECT_EQ(name("A", "C", "flac"), u"A-C.flac"_s);
    EXPECT_EQ(name("A", "C", "../../x"), u"A-C.mp3"_s);
    // A pattern ending in $ could accept this one, since $ also matches just before a final line
    // break.
    EXPECT_EQ(name("A", "C", "mp3\n"), u"A-C.mp3"_s);
    EXPECT_EQ(name("..", "x"), u"-x.mp3"_s);
    // This character takes 3 bytes in UTF-8, so 120 of them need 360. The 66 that remain are 198,
    // with "a-" 200 before the ending, and none is split.
    const QString cut = SongFilePath::fileName(u"a"_s, QString(120, QChar(0x6B4C)), {});
    EXPECT_EQ(cut, u"a-"_s + QString(66, QChar(0x6B4C)) + u".mp3"_s);
}

TEST_F(DownloadsTest, ThreeAtATimeAndOnFromWhereItWasPaused) {
    service().setFault("/audio", {.bytesPerSecond = 600'000});
    add({1001, 1002, 1003, 1004, 1005});
    EXPECT_TRUE(waitFor({1003, 1003, 1003, 1001, 1001}));
    ASSERT_TRUE(QTest::qWaitFor([&] { return manager->allTaskNodes()[0]->progress > 0.3; }, 20'000));
    manager->pauseTask(1001);
    // Compared without a wait: the pause has to start the fourth song at once, while the paused
    // one keeps its place.
    EXPECT_THAT(statuses(), ElementsAre(1004, 1003, 1003, 1003, 1001));
    EXPECT_TRUE(waitFor({1004}));
    service().clearFaults();
    service().clearRequests();
    const QString stages = manager->allTaskNodes()[0]->techNode.eventStages();
    EXPECT_TRUE(stages.endsWith("||startdownload-may-not-really-start||pausetask"_L1))
        << stages.toStdString();
    manager->startAllTasks();
    EXPECT_TRUE(waitFor({}));
    // Requests were cleared during the pause, so this is the resumption. Range shows that it asked
    // for a part only, and the byte comparison below that the parts fit together.
    const auto requests = service().requests("/audio/1001");
    ASSERT_EQ(requests.size(), 1U);
    EXPECT_TRUE(requests[0].headers.contains("Range"));
    for (int id = 1001; id <= 1005; ++id)
        EXPECT_TRUE(library.songs[id] == song(id)) << id;
    EXPECT_THAT(library.rows, IsEmpty());
    EXPECT_TRUE(QDir(SongFilePath::folder()).isEmpty());
}

TEST_F(DownloadsTest, AFailureStaysOneUntilItIsTriedAgain) {
    // Needs task 1001 in the list as a failed one and leaves it so. Exactly two entries in told,
    // loading and failed, rule out a second try unasked; the row stays, the folder is emptied.
    const auto failsWith = [&](const service::Fault& fault) {
        service().setFault("/audio", fault);
        told.clear();
        manager->startAllTasks();
        EXPECT_TRUE(waitFor({1006}));
        EXPECT_THAT(told, ElementsAre(std::pair(1001, 1003), std::pair(1001, 1006)));
        EXPECT_THAT(library.songs, IsEmpty());
        EXPECT_TRUE(QTest::qWaitFor([&] { return Needs(library).unfinished().size() == 1; }));
        EXPECT_TRUE(QTest::qWaitFor([] { return QDir(SongFilePath::folder()).isEmpty(); }));
        service().clearFaults();
    };
    service().setFault("/audio", {.status = 500});
    add({1001});
    EXPECT_TRUE(waitFor({1006}));
    failsWith({.status = 403});
    failsWith({.status = 200}); // but no sound
    // The answer breaks off after 100,000 bytes, and a weak ETag can't vouch that a later one has
    // the same bytes, so the part can't be continued.
    failsWith({.cutAfter = 100'000, .etag = "W/\"no version\""});
    // As if the disk were full.
    std::signal(SIGXFSZ, SIG_IGN);
    // A write beyond the limit raises SIGXFSZ, which would end the process; ignored, it lets the
    // write fail instead. Only the soft limit drops to 50,000 bytes, so it can be raised again
    // afterwards.
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit full{50'000, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    failsWith({});
    setrlimit(RLIMIT_FSIZE, &limit);
    library.refuses = true;
    failsWith({});
    library.refuses = false;
    manager->retryTask(1001);
    EXPECT_TRUE(waitFor({}));
    EXPECT_TRUE(library.songs[1001] == song(1001));
    EXPECT_EQ(told.back(), std::pair(1001, 1005));
}

TEST_F(DownloadsTest, TwoSongsMayBeOneFile) {
    for (const QJsonValue& name : {QJsonValue(), QJsonValue("")}) // an answer needs no more than the address
        service().gateway().answerNext(
            "wexo.nimbara.music.songservice.downloadsong",
            service::GatewayAnswer::success(QJsonObject{
                {"songName", name},
                {"downloadPath", QString::fromStdString(service().baseUrl()) + "/audio/1001-high.mp3"}}));
    // Both tasks get the same address, so the same bytes are expected twice, but the file names
    // have to come from each song's own record.
    add({1001, 1002});
    EXPECT_TRUE(waitFor({}));
    EXPECT_TRUE(library.songs[1001] == song(1001));
    EXPECT_TRUE(library.songs[1002] == song(1001));
    EXPECT_EQ(library.fileNames[1001], u"七号渡口放映队-积水里的鞋.mp3"_s);
    EXPECT_EQ(library.fileNames[1002], u"七号渡口放映队-伞骨第七根.mp3"_s);
}

TEST_F(DownloadsTest, AfterARestartTheNamesMayComeLast) {
    manager.reset();
    // A row as an earlier run would leave it, written while no manager exists. The song's record
    // is held back for 300 ms, so the download can begin before its name is known.
    library.rows = {{1001, LQQualityHigh}};
    service().setFault("/gw/wexo.nimbara.music.songservice.getsongs",
                       {.delay = std::chrono::milliseconds(300)});
    service().setFault("/audio", {.bytesPerSecond = 2'000'000});
    service().gateway().answerNext(
        "wexo.nimbara.music.songservice.downloadsong",
        service::GatewayAnswer::success(QJsonObject{
            {"fileFormat", "mpga"},
            {"downloadPath", QString::fromStdString(service().baseUrl()) + "/audio/1001-high.mp3"}}));
    start();
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.songs.contains(1001); }, 20'000));
    EXPECT_EQ(library.fileNames[1001], u"七号渡口放映队-积水里的鞋.mpga"_s);
}

TEST_F(DownloadsTest, AnAddressThatExpiredInAPauseIsRenewed) {
    service().setFault("/audio", {.bytesPerSecond = 400'000});
    add({1001});
    ASSERT_TRUE(QTest::qWaitFor([&] { return manager->allTaskNodes()[0]->progress > 0.1; }, 20'000));
    manager->pauseTask(1001);
    // A single 403 stands for the expired address and also lifts the slow rate. The task has to
    // get over it by itself, whereas a lasting 403 ends in failure, as failsWith() checks.
    service().setFault("/audio", {.status = 403, .times = 1});
    manager->startTasks({1001});
    EXPECT_TRUE(waitFor({}));
    EXPECT_TRUE(library.songs[1001] == song(1001));
}

TEST_F(DownloadsTest, NothingIsFetchedForNobody) {
    const auto changeUser = [](const QVariantMap& user) {
        LQUser::currentUser().updateWithDictionary(user);
        platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
    };
    add({1001});
    manager->pauseTask(1001);
    changeUser({});
    manager->startTasks({1001});
    // Without a user a started task only waits. The notification of the next user sets it going,
    // with no further startTasks().
    EXPECT_THAT(statuses(), ElementsAre(1001));
    changeUser({{u"userId"_s, u"1"_s}});
    EXPECT_TRUE(waitFor({}));
    EXPECT_TRUE(library.songs[1001] == song(1001));
}

TEST_F(DownloadsTest, ACleanRunTellsItsStages) {
    add({1001});
    const auto node = manager->allTaskNodes()[0];
    EXPECT_TRUE(waitFor({}));
    EXPECT_EQ(node->techNode.eventStages(),
              u"||addtask-new||verifyrights||verifyrights-succ-goto-addtask"
              "||startdownload-may-not-really-start||enddownload-completed-0"_s);
}

TEST_F(DownloadsTest, PausedWhileItsRightIsAskedFor) {
    // The minute keeps the answer away while the task is paused and started. Three starts,
    // counting add(), must cost one request for the right, and a paused task must not load.
    service().setFault("/gw/wexo.nimbara.music.songservice.downloadsong", {.delay = std::chrono::minutes(1)});
    add({1001});
    manager->pauseTask(1001);
    manager->startTasks({1001});
    manager->pauseTask(1001);
    service().clearFaults();
    QTest::qWait(300);
    EXPECT_THAT(statuses(), ElementsAre(1004));
    EXPECT_THAT(service().requests("/audio"), IsEmpty());
    manager->startTasks({1001});
    EXPECT_TRUE(waitFor({}));
    EXPECT_EQ(service().requests("/gw/wexo.nimbara.music.songservice.downloadsong").size(), 1U);
}

TEST_F(DownloadsTest, UnfinishedOnesComeBack) {
    service().setFault("/audio", {.bytesPerSecond = 100'000});
    add({1001, 1002, 1003, 1004});
    // The cancelled song is gone for good, while the paused one is loaded after the restart
    // without being started again.
    manager->cancelTask(1002);
    manager->pauseTask(1003);
    manager.reset();
    // The song is there although its row remains, as if the run had ended between import and
    // forget(). It must not be replaced, and the row has to go.
    library.songs[1004] = "imported just before the end";
    service().clearFaults();
    start();
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return library.songs.contains(1003) && statuses().isEmpty(); }, 20'000));
    EXPECT_FALSE(library.songs.contains(1002));
    EXPECT_EQ(library.songs[1004], "imported just before the end");
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.rows.empty(); }));

    // Their names are asked for again when the first answer has failed.
    manager.reset();
    library.rows = {
        {1001, LQQualityHigh}, {1002, LQQualityHigh}, {1003, LQQualityHigh}, {1005, LQQualityHigh}};
    library.songs.clear();
    service().setFault("/audio", {.bytesPerSecond = 100'000});
    // Needs turns the 503 into an empty map, so the names can only come from a further request.
    service().setFault("/gw/wexo.nimbara.music.songservice.getsongs", {.status = 503, .times = 1});
    start();
    EXPECT_TRUE(QTest::qWaitFor([&] {
        const auto nodes = manager->allTaskNodes();
        return nodes.size() == 4 && !nodes[3]->song->songName.isEmpty();
    }));
    EXPECT_THAT(statuses(), ElementsAre(1003, 1003, 1003, 1001));
    manager->cancelAllTasks();

    add({1005, 1006});
    manager->cancelAllTasks();
    // The list is empty at once; the rows may follow a little later.
    EXPECT_THAT(statuses(), IsEmpty());
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.rows.empty(); }));
}
