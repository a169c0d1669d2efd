/*
 * Runs an LQDownloader against a development service inside the test process and checks queueing,
 * sharing, failures and progress. The callbacks that add() hands over append to fractions and
 * ends, and waitForEnds() runs the event loop until enough downloads have ended. A song's number
 * gives its address, its target file name and the content to compare with. The service is one
 * static object for all tests, so the fixture's constructor clears the faults and requests an
 * earlier test left there.
 */
#include "Transfer/LQDownloader.h"

#include "DevelopmentService.h"
#include "Files.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include <semaphore>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

class DownloaderTest : public testing::Test {
protected:
    // The outcome of one download; error is empty when the download succeeded.
    struct End {
        qint64 song;
        std::optional<LQError> error;
    };

    DownloaderTest() {
        service().clearFaults();
        service().clearRequests();
    }

    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    static QUrl url(int song) {
        return QUrl(QString::fromStdString(service().baseUrl()) + u"/audio/%1.mp3"_s.arg(song));
    }

    QString place(int song) const { return folder.filePath(QString::number(song)); }

    // Returns the token that cancelTask() takes. The song is captured by value, so that each end
    // can be told apart in ends.
    std::optional<LQDownloadToken> add(int song, bool overwrite = true) {
        return downloader.download(
            {url(song), place(song), overwrite},
            [this](const auto&, double fraction) { fractions << fraction; },
            [this, song](const auto&, const auto& error) {
                ends.push_back({song, error});
            });
    }

    QList<int> statuses() const {
        QList<int> all;
        for (const LQDownloadReceipt& receipt : downloader.allReceipts())
            all << int(receipt.status);
        return all;
    }

    // Counts all ends since ends was last cleared, not just new ones. After 20 seconds it records
    // a failure and returns, so the test goes on.
    void waitForEnds(size_t count) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return ends.size() >= count; }, 20'000));
    }

    // A file that can't be opened reads as empty, so a missing file and an empty one look the same
    // here.
    static std::string content(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : "";
    }

    static std::string song(int id) {
        return service::readFile("audio", std::to_string(id) + ".mp3")->content;
    }

    const QTemporaryDir folder;
    QList<double> fractions;
    std::vector<End> ends;
    // Declared last and so destroyed first: its callbacks write to the members above.
    LQDownloader downloader;
};

} // namespace

TEST_F(DownloaderTest, RunsThreeAtATimeInTheirOrder) {
    // Slow enough that the downloads still run while their statuses are looked at.
    service().setFault("/audio", {.bytesPerSecond = 1'500'000});
    for (int song = 1001; song <= 1005; ++song)
        add(song);
    // Receipts come in the order of adding: 1001 to 1003 run (1003), the other two wait (1001).
    EXPECT_THAT(statuses(), ElementsAre(1003, 1003, 1003, 1001, 1001));
    downloader.pause(url(1004));
    downloader.pause(url(1001)); // its slot stays free: only an end starts the next
    EXPECT_THAT(statuses(), ElementsAre(1004, 1003, 1003, 1004, 1001));
    // 1002 and 1003 end, and the first of these ends lets 1005 start, which makes three. The
    // paused 1001 and 1004 keep their receipts.
    waitForEnds(3);
    EXPECT_THAT(statuses(), ElementsAre(1004, 1004));
    downloader.startAllTasks();
    waitForEnds(5);
    // A download that succeeded leaves no receipt.
    EXPECT_THAT(statuses(), ElementsAre());
    for (int id = 1001; id <= 1005; ++id)
        EXPECT_TRUE(content(place(id)) == song(id)) << id;
    // Exactly the five songs, so no partial file stays beside them.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 5) << "something was left behind";
    EXPECT_EQ(fractions.back(), 1);
}

TEST_F(DownloaderTest, WhoeverAsksForTheSameSharesIt) {
    service().setFault("/audio", {.bytesPerSecond = 1'500'000});
    const auto first = add(1001);
    const auto second = add(1001);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->levelTokenId, 2);
    // Gives up only the first caller's share: the download goes on for the second, with one end
    // and one request for both.
    downloader.cancelTask(*first);
    waitForEnds(1);
    EXPECT_EQ(service().requests("/audio").size(), 1U);

    const auto third = add(1002);
    // Nobody else shares this one, so its receipt goes at once.
    downloader.cancelTask(*third);
    EXPECT_THAT(statuses(), ElementsAre());
    // Gives the wait something to end on. A call back from 1002 before that would take the second
    // place in ends.
    add(1003);
    waitForEnds(2);
    EXPECT_EQ(ends.back().song, 1003) << "a cancelled download called back";
    EXPECT_FALSE(QFile::exists(place(1002)));
}

TEST_F(DownloaderTest, AFailureLeavesTheOldFile) {
    QFile old(place(1001));
    ASSERT_TRUE(old.open(QIODevice::WriteOnly));
    old.write("old");
    old.close();
    // Checks one failed attempt: its code, the untouched old file and a receipt that stays with
    // status 1006, ready for a restart. Clearing ends lets the next waitForEnds(1) count from
    // zero.
    const auto fails = [&](qint64 code) {
        waitForEnds(1);
        EXPECT_EQ(ends.at(0).error.value_or(LQError()).code, code);
        EXPECT_EQ(content(place(1001)), "old");
        EXPECT_THAT(statuses(), ElementsAre(1006));
        ends.clear();
    };
    service().setFault("/audio", {.status = 403});
    add(1001);
    fails(LQDownloadBadStatus);
    // The W/ marks a weak tag, which HTTP doesn't accept as proof that a range belongs to the same
    // version.
    service().setFault("/audio", {.cutAfter = 1000, .etag = "W/\"no version\""});
    downloader.startAllTasks();
    fails(-1005);
    service().clearFaults();
    downloader.startTask(url(1001));
    waitForEnds(1);
    EXPECT_TRUE(content(place(1001)) == song(1001));

    ends.clear();
    // The song is in place by now, and without overwrite that is an error, told through the
    // callback.
    add(1001, false);
    waitForEnds(1);
    EXPECT_EQ(ends.at(0).error.value_or(LQError()).code, LQDownloadFileExists);
}

TEST_F(DownloaderTest, RefusesWhatHasNoAddressOrPlace) {
    std::vector<qint64> codes;
    const auto note = [&](const auto& file, const auto& error) {
        EXPECT_FALSE(file);
        codes.push_back(error->code);
    };
    // A refusal gives no token but still reaches the end callback, here in the order of the calls.
    EXPECT_FALSE(downloader.download({{}, place(1)}, {}, note));
    EXPECT_FALSE(downloader.download({url(1001), {}}, {}, note));
    EXPECT_TRUE(QTest::qWaitFor([&] { return codes.size() == 2; }));
    EXPECT_THAT(codes, ElementsAre(LQDownloadBadUrl, LQDownloadBadPath));
}

TEST_F(DownloaderTest, TellsProgressInSinglePrecision) {
    downloader.setProgressCallbackInterval(60);
    // Shared, because the handler stays registered at the static service after this test has
    // returned.
    const auto told = std::make_shared<std::counting_semaphore<>>(0);
    service().server().Get("/three", [told](const auto&, auto& response) {
        // Called once for each byte, with its offset. The first goes out at once, the second after
        // the first progress was told, the third 100 ms later.
        response.set_content_provider(3, "audio/mpeg", [told](size_t at, size_t, auto& sink) {
            if (at == 1)
                told->acquire();
            else if (at > 1)
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
            sink.write("abc" + at, 1);
            return true;
        });
    });
    bool done = false;
    downloader.download(
        {url(1001).resolved(QUrl("/three")), place(3)},
        [&](const auto&, double fraction) {
            fractions << fraction;
            told->release();
        },
        [&](const auto&, const auto&) { done = true; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return done; }));
    told->release(); // a server that still waits would never end

    // One third as a float, widened to double, is 0.3333333432674408. Two thirds is never told,
    // while the end is told in spite of the interval.
    EXPECT_THAT(fractions, ElementsAre(0.3333333432674408, 1)); // the second byte comes too soon
}
