#include "FileServer.h"
#include "Listener.h"
#include "SampleFiles.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace tonvale;
using namespace std::chrono_literals;
using test::Listener;

const std::string cachePath = (test::scratchFolder() / "cache.mp3").string();

std::string songBytes() {
    return test::readFile(test::soundFile("stream.mp3", "-b:a 128k", 10));
}

bool isSound(int16_t sample) {
    return sample != 0;
}

// What the device hears of a local file, to the last sample.
std::vector<int16_t> heardFrom(const std::string& path, int64_t startMs = 0) {
    const auto listener = Listener::make();
    listener->device->speed = 50;
    listener->device->patient = true;
    if (!listener->prepare(path))
        return {};
    if (startMs > 0)
        listener->player->setPosition({startMs});
    listener->player->start();
    if (!listener->waitFor(player_message::completed))
        return {};
    auto heard = listener->device->captured();
    heard.erase(std::find_if(heard.rbegin(), heard.rend(), isSound).base(), heard.end());
    return heard;
}

TEST(Streams, AMissingSongFailsWithTheServersStatus) {
    const test::FileServer server;
    const auto listener = Listener::make();
    listener->player->playWithUrl(server.address("/missing.mp3"), 1);
    const auto error = listener->waitFor(player_message::error);
    ASSERT_TRUE(error);
    EXPECT_EQ(error->iError0, -19);
    EXPECT_EQ(error->iError, 404);
    EXPECT_TRUE(listener->waitFor(player_message::stopped));
}

// The client moves or deletes the cache file when it hears that it is whole.
TEST(Streams, ACachedSongPlaysOnWithoutItsFile) {
    test::FileServer server;
    server.put("/song", {songBytes()});
    const auto listener = Listener::make();
    listener->device->speed = 50;
    listener->device->patient = true;
    listener->player->SetSpeedMonitortime(1);
    int32_t kilobytes = 0;
    listener->onEvent = [&](const KWMsgObject& event) {
        if (event.iMsg == player_message::downloadSpeed)
            kilobytes += event.iError0;
        if (event.iMsg == player_message::streamCached) {
            EXPECT_EQ(test::readFile(cachePath), songBytes());
            std::filesystem::remove(cachePath);
        }
    };
    EXPECT_EQ(listener->player->SetCacheFilePath(std::string(1024, 'x')), -6);
    EXPECT_EQ(listener->player->SetCacheFilePath(cachePath), 0);
    listener->player->playWithUrl(server.address("/song"), 0);
    ASSERT_TRUE(listener->waitFor(player_message::prepared));
    EXPECT_EQ(listener->player->fileSize(), int64_t(songBytes().size()));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    EXPECT_FALSE(std::filesystem::exists(cachePath));
    listener->player->setPosition({1000});
    ASSERT_TRUE(listener->waitFor(player_message::seekDone));
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    ASSERT_TRUE(listener->waitFor(player_message::downloadSpeed));
    EXPECT_NEAR(kilobytes, double(songBytes().size()) / 1024, 5); // each second's are rounded down
}

TEST(Streams, AStallIsReportedOnceAndPlayingGoesOnWhereItStopped) {
    test::FileServer server;
    // Too little to start a second time, should the sound run out before the stall.
    server.put("/song", {.bytes = songBytes(), .stallAt = 50'000});
    const auto listener = Listener::make();
    listener->device->speed = 20;
    ASSERT_TRUE(listener->prepare(server.address("/song")));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::bufferingStarted));
    EXPECT_EQ(listener->player->getPlayStatus(), 2);
    listener->device->patient = true;
    server.release();
    while (listener->events.empty()) // neither a second report nor another "playing"
        listener->runFor(10ms);
    EXPECT_EQ(listener->events.front().iMsg, player_message::completed);
    auto heard = listener->device->captured();
    auto expected = heardFrom(test::soundFile("stream.mp3"));
    std::erase(heard, 0);
    std::erase(expected, 0);
    EXPECT_TRUE(heard == expected);
}

// What has arrived can be heard again at once, whatever the network does.
TEST(Streams, ASeekBackDuringAStallDoesNotWaitForTheServer) {
    for (const char* name : {"stream.mp3", "stream.aac", "stream.flac"}) {
        SCOPED_TRACE(name);
        test::FileServer server;
        const std::string song = test::readFile(test::soundFile(name, "", 10));
        server.put("/song", {.bytes = song, .stallAt = int64_t(song.size() / 2)});
        const auto listener = Listener::make();
        listener->device->speed = 20;
        listener->player->SetCacheFilePath(cachePath);
        listener->player->playWithUrl(server.address("/song"), 0);
        ASSERT_TRUE(listener->waitFor(player_message::prepared));
        listener->player->start();
        ASSERT_TRUE(listener->waitFor(player_message::bufferingStarted));
        listener->device->patient = true;
        listener->player->setPosition({500});
        ASSERT_TRUE(listener->waitFor(player_message::seekDone));
        ASSERT_TRUE(listener->waitFor(player_message::playing));
        while (listener->player->getPosition().value < 3000)
            listener->runFor(1ms);
        listener->device->patient = false;
        ASSERT_TRUE(listener->waitFor(player_message::bufferingStarted));
        EXPECT_EQ(server.requests().size(), 1u);
        listener->player.reset();
        std::filesystem::remove(cachePath);
    }
}

// Half a song is heard, but never taken for a whole one.
TEST(Streams, ALostSongFailsAfterWhatArrived) {
    test::FileServer server;
    server.put("/song", {.bytes = songBytes(), .cutAt = 80'000, .cuts = 1000});
    const auto listener = Listener::make();
    listener->device->speed = 50;
    listener->device->patient = true;
    ASSERT_TRUE(listener->prepare(server.address("/song")));
    listener->player->start();
    EXPECT_TRUE(listener->waitFor(player_message::error));
    EXPECT_TRUE(listener->waitFor(player_message::stopped));
    EXPECT_GT(listener->device->soundingSamples, 4 * 44100 * 2u);
}

TEST(Streams, StoppingTakesNoTimeThoughTheServerIsSilent) {
    test::FileServer server;
    server.put("/silent", {.bytes = songBytes(), .stallAt = 0});
    server.put("/half", {.bytes = songBytes(), .stallAt = 80'000});
    for (const char* path : {"/silent", "/half"}) {
        SCOPED_TRACE(path);
        const auto listener = Listener::make();
        listener->device->speed = 50;
        listener->player->playWithUrl(server.address(path), 1);
        if (path == std::string("/half")) {
            ASSERT_TRUE(listener->waitFor(player_message::prepared));
            listener->player->start();
            ASSERT_TRUE(listener->waitFor(player_message::bufferingStarted));
        } else {
            while (server.requests().empty())
                std::this_thread::yield();
        }
        const auto begin = std::chrono::steady_clock::now();
        listener->player->stop();
        EXPECT_TRUE(listener->waitFor(player_message::stopped));
        listener->player.reset();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 5s); // a silent server is given eight
    }
}

TEST(ScrambledSongs, SoundLikeTheirOriginals) {
    const std::string song = test::soundFile("stream.mp3", "-b:a 128k", 10);
    const std::string scrambled = (test::scratchFolder() / "offline.mp3").string();
    const auto listener = Listener::make();
    auto& player = *listener->player;
    EXPECT_FALSE(player.IsEnCrypted(song));
    ASSERT_EQ(player.EnCryptoFile(song, scrambled), 0);
    EXPECT_TRUE(player.IsEnCrypted(scrambled));
    EXPECT_EQ(test::readFile(scrambled).substr(0, 12), "ifmt MP3\xfe\xfe\xfe\xfe");
    const auto heard = heardFrom(scrambled);
    EXPECT_GT(heard.size(), 9 * 44100 * 2u);
    EXPECT_TRUE(heard == heardFrom(song));
    EXPECT_TRUE(heardFrom(scrambled, 5000) == heardFrom(song, 5000));

    const std::string cut = (test::scratchFolder() / "cut.mp3").string();
    for (const size_t size : {13, 16, 100}) { // within its header, behind it, before the first sound
        SCOPED_TRACE(size);
        test::writeFile(cut, test::readFile(scrambled).substr(0, size));
        listener->player->playWithUrl(cut, 0);
        EXPECT_TRUE(listener->waitFor(player_message::error));
        EXPECT_TRUE(listener->waitFor(player_message::stopped));
    }

    const std::string text = (test::scratchFolder() / "text.mp3").string();
    const std::string target = (test::scratchFolder() / "target").string();
    test::writeFile(text, "no song");
    EXPECT_EQ(player.EnCryptoFile(text, target), -19);
    EXPECT_EQ(player.EnCryptoFile("", target), -12);
    EXPECT_FALSE(std::filesystem::exists(target));
}

} // namespace
