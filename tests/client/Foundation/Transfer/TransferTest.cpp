/*
 * Checks how a single file is fetched into a part file, resumed, retried and finally put in its
 * place. planAnswer() is tested alone with a table of answers, and Transfer with real requests to
 * the development service or a test::FileServer. In the fixture, start() creates a transfer, its
 * events fill fetched and result, and end() waits for that result. Resuming works through the part
 * file, which outlives the Transfer object, so several starts in one test build on each other.
 */
#include "Transfer/Transfer.h"
#include "Transfer/AnswerPlan.h"

#include "DevelopmentService.h"
#include "FileServer.h"
#include "Files.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <mutex>
#include <thread>

using namespace Qt::StringLiterals;

TEST(AnswerPlan, JudgesAnAnswerByItsHead) {
    struct Case {
        AnswerHead head;
        qint64 asked;
        AnswerPlan::Action action;
        qint64 expected;
    };
    // Each head holds the status, the Content-Range, the length and the version's tag. With 10
    // bytes there already, "bytes 10-49/50" fits and gives 10 + 40 = 50 expected bytes. A range
    // from 9, a missing one or one whose number overflows makes it ask for the whole file. A 416
    // with a total of 10 means that the 10 bytes are all there is, but with a total of 9 they
    // can't be right. When nothing was there (asked is 0), a 206 or 416 gives no file. An expected
    // size of -1 is an unknown one.
    const Case cases[] = {
        {{200, "", 50, "a"}, 0, AnswerPlan::StartAfresh, 50},
        {{200, "", 50, "b"}, 10, AnswerPlan::StartAfresh, 50},
        {{200, "", -1, ""}, 0, AnswerPlan::StartAfresh, -1},
        {{206, "bytes 10-49/50", 40, "a"}, 10, AnswerPlan::Append, 50},
        {{206, "bytes 10-49/*", 40, ""}, 10, AnswerPlan::Append, 50},
        {{206, "bytes 10-49/50", 40, "b"}, 10, AnswerPlan::AskForWhole, -1}, // another version's rest
        {{206, "bytes 9-49/50", 41, "a"}, 10, AnswerPlan::AskForWhole, -1},
        {{206, "", 40, "a"}, 10, AnswerPlan::AskForWhole, -1},
        {{206, "bytes 99999999999999999999-1/2", 40, "a"}, 10, AnswerPlan::AskForWhole, -1},
        {{206, "bytes 5-49/50", 45, "a"}, 0, AnswerPlan::NoFile, -1},
        {{416, "bytes */10", 0, ""}, 10, AnswerPlan::Complete, 10},
        {{416, "bytes */9", 0, ""}, 10, AnswerPlan::AskForWhole, 9},
        {{416, "", 0, ""}, 0, AnswerPlan::NoFile, -1},
        {{404, "", 100, ""}, 10, AnswerPlan::NoFile, -1},
    };
    for (const auto& [head, asked, action, expected] : cases) {
        const AnswerPlan plan = planAnswer(head, asked, "a");
        EXPECT_EQ(plan.action, action) << head.status << ' ' << head.contentRange.toStdString();
        EXPECT_EQ(plan.expected, expected) << head.status << ' ' << head.contentRange.toStdString();
    }
}

namespace {

class TransferTest : public testing::Test {
protected:
    TransferTest() {
        service().clearFaults();
        service().clearRequests();
    }

    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    // Starts a transfer into part, which takes up what an earlier one left there. The old result
    // has to go first, or end() would return it at once. A timeout of 0 means none in Qt.
    void start(int timeout = 0, int attempts = 0) {
        result.reset();
        QNetworkRequest get(QUrl(QString::fromStdString(service().baseUrl() + path)));
        get.setTransferTimeout(timeout);
        transfer = std::make_unique<Transfer>(TransferRequest{get, part, attempts, largestSize},
                                              Transfer::Events{[this](qint64 now, qint64) { fetched = now; },
                                                               [this](const TransferResult& end) {
                                                                   // The events can come from a thread other than the
                                                                   // test's, hence the lock here and the atomic
                                                                   // fetched.
                                                                   const std::lock_guard lock(mutex);
                                                                   result = end;
                                                               }});
    }

    // Can be called repeatedly, since the result stays until the next start(). If nothing ends
    // within 20 seconds, a failure is recorded and an empty result returned. hasEnded() locks by
    // itself, so the lock is taken only after the wait: a std::mutex can't be locked twice by one
    // thread.
    TransferResult end() {
        EXPECT_TRUE(QTest::qWaitFor([&] { return hasEnded(); }, 20'000));
        const std::lock_guard lock(mutex);
        return result.value_or(TransferResult());
    }

    bool hasEnded() {
        const std::lock_guard lock(mutex);
        return result.has_value();
    }

    // Fetches some of the song, then stops.
    qint64 fetchSome() {
        service().setFault(path, {.bytesPerSecond = 400'000});
        start();
        EXPECT_TRUE(QTest::qWaitFor([&] { return fetched > 50'000; }, 20'000));
        // Destroying a transfer stops it and leaves the part file. With faults and requests
        // cleared afterwards, the next start runs at full speed and ranges() tells only of what
        // follows.
        transfer.reset();
        service().clearFaults();
        service().clearRequests();
        return fetched;
    }

    // What was asked for. Where it was cut off, later versions of Qt sometimes ask once more by themselves.
    std::vector<std::string> ranges() {
        std::vector<std::string> ranges;
        for (const auto& request : service().requests(path)) {
            // A request without a Range header counts as "", which means that the whole file was
            // asked for.
            const auto range = request.headers.find("Range");
            ranges.push_back(range == request.headers.end() ? "" : range->second);
        }
        return ranges;
    }

    static QByteArray content(const QString& file) {
        QFile opened(file);
        EXPECT_TRUE(opened.open(QIODevice::ReadOnly)) << file.toStdString();
        return opened.readAll();
    }

    // Not const, like largestSize: tests change both between starts.
    std::string path = "/audio/1001.mp3";
    const QByteArray song = QByteArray::fromStdString(service::readFile("audio", "1001.mp3")->content);
    const QTemporaryDir folder;
    qint64 largestSize = 10'000'000;
    const QString part = folder.filePath("song.part");
    std::atomic<qint64> fetched = 0;
    std::mutex mutex;
    std::optional<TransferResult> result;
    std::unique_ptr<Transfer> transfer; // last: its events use the rest
};

} // namespace

TEST_F(TransferTest, GoesOnWhereItWasStopped) {
    fetchSome();
    // Being stopped is not an end, so no result was told.
    EXPECT_FALSE(hasEnded());
    start();
    EXPECT_TRUE(end().whole);
    // The rest of a file comes with status 206, yet a resumed file is reported like one fetched in
    // a single go.
    EXPECT_EQ(end().status, 200);
    // From an offset other than zero to the open end, so what was there is not fetched again.
    EXPECT_THAT(ranges().back(), testing::MatchesRegex("bytes=[1-9][0-9]+-"));
    EXPECT_EQ(content(part), song);
    // The file kept beside the part goes once the part is whole.
    EXPECT_FALSE(QFile::exists(part + ".origin"));
}

TEST_F(TransferTest, StartsAfreshWhenTheFileHasChanged) {
    fetchSome();
    service().setFault(path, {.etag = "\"another\""});
    start();
    EXPECT_TRUE(end().whole);
    // The rest was asked for first; only the answer shows that the file is another one. Bytes
    // appended to the old part would make the content too long.
    EXPECT_NE(ranges().back(), "");
    EXPECT_EQ(content(part), song);
}

TEST_F(TransferTest, WhatIsNoWholeFileIsNone) {
    service().setFault(path, {.status = 403});
    start();
    EXPECT_FALSE(end().whole);
    // A refusal is an answer and not an error: only whole and status tell of it.
    EXPECT_FALSE(end().error);
    EXPECT_EQ(end().status, 403);

    service().setFault(path, {.cutAfter = 70'000});
    start();
    EXPECT_FALSE(end().whole);
    EXPECT_TRUE(end().error);

    service().clearFaults(); // the next attempt takes up what came
    start();
    EXPECT_TRUE(end().whole);
    // Exactly the 70'000 bytes that came before the cut are kept, so the next request starts at
    // offset 70000.
    EXPECT_THAT(ranges(), testing::Contains("bytes=70000-"));
    EXPECT_EQ(content(part), song);

    // Less than the song has, so the transfer ends with an error.
    largestSize = 60'000;
    start();
    EXPECT_FALSE(end().whole);
    EXPECT_TRUE(end().error);

    path = "/in-pieces";     // which don't tell their sum
    largestSize = 3'000'000; // more than comes at a time
    service().server().Get(path, [](const auto&, auto& response) {
        // A chunked answer has no Content-Length, so the limit can only be noticed by counting
        // what arrives. Four pieces of 1'000'000 bytes pass the 3'000'000 allowed with the last
        // one.
        response.set_chunked_content_provider("audio/mpeg", [](size_t sent, auto& sink) {
            const std::string piece(1'000'000, ' ');
            if (sent == 4 * piece.size())
                sink.done();
            else
                sink.write(piece.data(), piece.size());
            return true;
        });
    });
    start();
    EXPECT_FALSE(end().whole);
    EXPECT_TRUE(end().error);
}

TEST_F(TransferTest, GoesOnByItselfAfterATimeout) {
    service().setFault(path, {.delay = std::chrono::milliseconds(700)});
    // The service waits 700 ms and the timeout is 200 ms, so the one further attempt is needed.
    start(200, 1); // before the first byte
    EXPECT_TRUE(end().whole);
    EXPECT_EQ(content(part), song);

    fetchSome();
    service().setFault(path, {.delay = std::chrono::seconds(3)});
    // No further attempts here, so the timeout itself becomes the result.
    start(200);
    EXPECT_EQ(end().error.value_or(LQError()).code, TransferTimedOut);
    service().setFault(path, {.delay = std::chrono::milliseconds(700)});
    start(200, 1);
    EXPECT_TRUE(end().whole);
    EXPECT_EQ(content(part), song);
}

TEST_F(TransferTest, GoesOnByItselfAfterACut) {
    // The fault applies once, so that the second attempt gets an undisturbed answer.
    service().setFault(path, {.cutAfter = 70'000, .times = 1});
    start(0, 1);
    EXPECT_TRUE(end().whole);
    EXPECT_THAT(ranges(), testing::Contains("bytes=70000-"));
    EXPECT_EQ(content(part), song);
}

TEST_F(TransferTest, StoppedOnesLeaveTheirConnectionsToOthers) {
    test::FileServer server;
    // Sends 100 of its 1000 bytes and then holds the connection open without ending.
    server.put("/endless", {.bytes = std::string(1000, 'x'), .stallAt = 100});
    server.put("/short", {.bytes = std::string(1000, 'x')});
    // Fetches into an empty part until the given number of bytes is there. The transfer is a local
    // object, so returning stops it, for "/endless" in the middle of the answer.
    const auto fetches = [&](const char* file, qint64 bytes) {
        discardPart(part);
        fetched = 0;
        const Transfer one({QNetworkRequest(QUrl(QString::fromStdString(server.address(file)))), part},
                           {[this](qint64 now, qint64) { fetched = now; }, {}});
        return QTest::qWaitFor([&] { return fetched == bytes; }, 20'000);
    };
    for (int i = 0; i < 6; ++i) // as many as Qt opens to one host
        ASSERT_TRUE(fetches("/endless", 100));
    // If the six stopped ones still held their connections, none would be left for this one and
    // the wait would run out.
    EXPECT_TRUE(fetches("/short", 1000));
}

TEST_F(TransferTest, ASlowDiskLeavesTheRestAtTheService) {
    test::FileServer server;
    const std::string body(40 << 20, 'x');
    // Stalls after 100'000 bytes, so that the bulk of the 40 MiB is sent only once the first
    // progress has been told.
    server.put("/large", {.bytes = body, .stallAt = 100'000});
    qint64 last = 0, most = 0;
    // The event shares ownership, so the promise lives as long as anything may still set it.
    const auto ended = std::make_shared<std::promise<TransferResult>>();
    const Transfer slow({QNetworkRequest(QUrl(QString::fromStdString(server.address("/large")))), part},
                        {[&](qint64 now, qint64) {
                             if (last == 0) { // as if the write had taken that long
                                 server.release();
                                 std::this_thread::sleep_for(std::chrono::milliseconds(300));
                             }
                             // The largest step between two reports. std::exchange stores now in
                             // last and returns the previous value, so each step is measured from
                             // the one before.
                             most = std::max(most, now - std::exchange(last, now));
                         },
                         [ended](const TransferResult& result) { ended->set_value(result); }});
    // Blocks this thread without running its event loop, so the transfer has to do its work on
    // another one.
    EXPECT_TRUE(ended->get_future().get().whole);
    EXPECT_EQ(content(part).size(), qint64(body.size()));
    // Had everything been taken in during the 300 ms, it could have come as one step of up to 40
    // MiB; no step may reach 4 MiB.
    EXPECT_LT(most, 4 << 20);
}

TEST_F(TransferTest, TellsOfAFullDisk) {
    // Linux fails each write to /dev/full as if no space were left, so the link makes the part
    // file unwritable without filling a disk.
    ASSERT_TRUE(QFile::link("/dev/full", part));
    start();
    EXPECT_FALSE(end().whole);
    EXPECT_EQ(end().error.value_or(LQError()).domain, u"LQFileErrorDomain");
}

TEST_F(TransferTest, PlacesAFileWholeOrNotAtAll) {
    const auto write = [](const QString& file, const QByteArray& text) {
        QFile opened(file);
        ASSERT_TRUE(opened.open(QIODevice::WriteOnly));
        opened.write(text);
    };
    const QString target = folder.filePath("song.mp3");
    write(target, "old");
    // placeFile() returns something only on failure, so EXPECT_TRUE stands for an error here.
    EXPECT_TRUE(placeFile(part, target)); // there is nothing to place
    EXPECT_EQ(content(target), "old");
    write(part, "new");
    // The target's folder doesn't exist. The part must survive, so that placing it can be tried
    // again.
    EXPECT_TRUE(placeFile(part, folder.filePath("nowhere/song.mp3")));
    EXPECT_EQ(content(part), "new");
    EXPECT_FALSE(placeFile(part, target));
    EXPECT_EQ(content(target), "new");
    EXPECT_FALSE(QFile::exists(part));

    // A rename can't cross volumes, so the bytes have to be copied. The last check makes sure that
    // no intermediate file stays beside the target.
    const QTemporaryDir elsewhere("/dev/shm/transfer"); // another volume
    ASSERT_TRUE(elsewhere.isValid());
    const QString distant = elsewhere.filePath("song.part");
    write(distant, "newer");
    EXPECT_FALSE(placeFile(distant, target));
    EXPECT_EQ(content(target), "newer");
    EXPECT_FALSE(QFile::exists(distant));
    EXPECT_FALSE(QFile::exists(target + ".part"));
}
