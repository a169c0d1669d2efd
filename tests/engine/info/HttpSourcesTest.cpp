/*
 * Plays songs from a local server that can refuse, cut or stall its answers, and checks which code
 * the source ends with and what it asks the server for. Some tests run with and without a cache
 * file, as both ways must behave alike. The last one leaves HTTP and lets ffmpeg itself serve a
 * live stream over RTMP.
 */
#include "FileServer.h"
#include "OpenedSource.h"
#include "SampleFiles.h"

#include <cstdlib>
#include <future>

namespace tonvale {
namespace {

using namespace std::chrono_literals;

// Shared by the tests below, one of which removes the file. As a constant of the whole program it
// also keeps the pointers from c_str() valid.
const std::string cachePath = (test::scratchFolder() / "stream.mp3").string();

TEST(HttpSources, FailWithTheServersStatus) {
    test::FileServer server;
    for (const char* cache : {"", cachePath.c_str()}) {
        const auto opened = MediaSource::open({server.address("/missing.mp3"), cache, 300ms}, nullptr, {});
        ASSERT_TRUE(std::holds_alternative<MediaFailure>(opened));
        EXPECT_EQ(std::get<MediaFailure>(opened).code, source_result::cannotOpen);
        EXPECT_EQ(std::get<MediaFailure>(opened).httpStatus, 404);
    }
}

// What the place of a frame can be calculated from is not read twice.
TEST(HttpSources, JumpToTheFrameAndSayThatTheLengthIsAGuess) {
    const std::string path = test::soundFile("long.mp3", "-write_xing 0 -b:a 320k", 60);
    test::FileServer server;
    server.put("/song", {test::readFile(path)});
    // From a file the length is certain even without the encoder's note, while over HTTP the same
    // song gives only an estimate.
    EXPECT_FALSE(openSource(path)->audio().isDurationGuessed);
    const auto source = openSource(server.address("/song"));
    EXPECT_TRUE(source->audio().isDurationGuessed);
    MediaFrame frame;
    // About 6.5 s are read first, so that the seek starts from a song already under way.
    for (int i = 0; i < 250; ++i)
        ASSERT_EQ(source->read(frame), 0);
    const size_t before = server.requests().size();
    ASSERT_EQ(source->seek(50'000), 0);
    ASSERT_EQ(source->read(frame), 0);
    const auto requests = server.requests();
    // Exactly one new request: the seek goes straight to its place without trying others first.
    ASSERT_EQ(requests.size(), before + 1);
    // 320 kbit/s are 40,000 bytes a second, so 50 s lie at byte 2,000,000. A frame of 1152 samples
    // takes 1045 bytes, and 13 of them ahead make 13,585.
    constexpr int place = 50 * 40'000, runUp = 13 * 1045;
    // The six characters skipped are "bytes=". The request must start behind byte 1,976,415.
    EXPECT_GT(std::stoi(requests.back().range.substr(6)), place - runUp - 10'000);
}

// Half a song must not end like a whole one.
TEST(HttpSources, LostHalfWayIsAFailureNotAnEnd) {
    const std::string song = test::readFile(test::soundFile("constant.mp3", "-b:a 128k"));
    for (const char* cache : {"", cachePath.c_str()}) {
        test::FileServer server;
        server.put("/song", {.bytes = song, .cutAt = 80'000, .cuts = 1000});
        auto opened = MediaSource::open({server.address("/song"), cache, 300ms}, nullptr, {});
        ASSERT_TRUE(std::holds_alternative<std::unique_ptr<MediaSource>>(opened));
        MediaSource& source = *std::get<std::unique_ptr<MediaSource>>(opened);
        MediaFrame frame;
        int32_t code;
        int frames = 0;
        while ((code = source.read(frame)) == 0)
            ++frames;
        EXPECT_EQ(code, source_result::cannotOpen);
        // The first 80,000 bytes hold some 190 frames of about 418 bytes, and what did arrive must
        // be played before the failure.
        EXPECT_GT(frames, 100);
    }
}

TEST(HttpSources, PlayOnWhenTheirWholeCacheFileIsTaken) {
    struct Observer : MediaSourceObserver {
        std::promise<void> cached;
        void onStreamCached() override { cached.set_value(); } // throws when called twice
    };
    const std::string path = test::soundFile("constant.mp3", "-b:a 128k");
    test::FileServer server;
    server.put("/song", {test::readFile(path)});
    const auto observer = std::make_shared<Observer>();
    auto opened = MediaSource::open({server.address("/song"), cachePath}, observer, {});
    MediaSource& source = *std::get<std::unique_ptr<MediaSource>>(opened);
    // The file may be compared and removed only once it is complete, so the test waits for the
    // observer first.
    observer->cached.get_future().wait();
    EXPECT_TRUE(test::readFile(cachePath) == test::readFile(path));
    std::filesystem::remove(cachePath);
    // The source has to go on without the file's name, now and after the seek back to the start.
    EXPECT_EQ(readToEnd(source).size(), 384u);
    ASSERT_EQ(source.seek(0), 0);
    EXPECT_EQ(readToEnd(source).size(), 384u);
}

TEST(HttpSources, OpeningEndsAtOnceWhenStopped) {
    test::FileServer server;
    server.put("/song", {.bytes = std::string(100'000, 'x'), .stallAt = 0});
    std::stop_source stop;
    auto opening = std::async(std::launch::async, [&] {
        // With an hour allowed, only the stop request can end the opening in time.
        return MediaSource::open({server.address("/song"), {}, 1h}, nullptr, stop.get_token());
    });
    // Stopping before the request has arrived would not test an opening that is waiting for its
    // answer.
    while (server.requests().empty())
        std::this_thread::yield();
    stop.request_stop();
    ASSERT_EQ(opening.wait_for(10s), std::future_status::ready);
    EXPECT_TRUE(std::holds_alternative<MediaFailure>(opening.get()));
}

// ffmpeg serves one listener, as a live stream.
TEST(RtmpSources, GiveTheirSound) {
    // The address below borrows its port from a server that lives only for that one statement,
    // which leaves the port free for ffmpeg. "http" is replaced by "rtmp".
    const std::string song = test::soundFile("live.flv", "-c:a aac", 3);
    // A port that was free a moment ago.
    const std::string address = "rtmp" + test::FileServer().address("/live/song").substr(4);
    auto serving = std::async(std::launch::async, [&] {
        const std::string command =
            "ffmpeg -v quiet -nostdin -i " + song + " -c copy -f flv -listen 1 " + address;
        return std::system(command.c_str());
    });
    // The server starts to listen at some time and doesn't say when.
    MediaSource::Opened opened;
    // Attempts are repeated until one succeeds, and given up after 20 s so that a missing ffmpeg
    // fails the test instead of hanging it.
    const auto latest = std::chrono::steady_clock::now() + 20s;
    do
        opened = MediaSource::open({address, {}, 2s}, nullptr, {});
    while (std::holds_alternative<MediaFailure>(opened) && std::chrono::steady_clock::now() < latest);
    ASSERT_TRUE(std::holds_alternative<std::unique_ptr<MediaSource>>(opened));
    MediaSource& source = *std::get<std::unique_ptr<MediaSource>>(opened);
    EXPECT_EQ(source.audio().codec, audio_codec::aac);
    MediaFrame frame;
    int frames = 0;
    while (source.read(frame) == 0)
        ++frames;
    // Three seconds at 44,100 Hz make 129.2 frames of 1024 samples.
    EXPECT_NEAR(frames, 130, 3);
    // The source is let go before the wait for ffmpeg to finish. The reference above must not be
    // used from here on.
    opened = {};
    serving.wait();
}

} // namespace
} // namespace tonvale
