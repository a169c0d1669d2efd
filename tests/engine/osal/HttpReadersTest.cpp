#include "CachedHttpReader.h"
#include "FileServer.h"
#include "HttpWindowReader.h"
#include "SampleFiles.h"

#include <arpa/inet.h>
#include <future>
#include <gmock/gmock.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>

namespace tonvale {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::Field;

std::string randomBytes(size_t size) {
    std::mt19937 random(7);
    std::string bytes(size, '\0');
    for (char& byte : bytes)
        byte = char(random());
    return bytes;
}

struct Events : MediaSourceObserver {
    std::atomic<int> headers = 0, status = 0, cached = 0;
    std::atomic<bool> waited = false;
    std::atomic<int64_t> received = 0;
    std::promise<void> buffering, whole;

    void onHttpHeader(int value) override {
        ++headers;
        status = value;
    }
    void onBufferingStarted() override {
        if (!waited.exchange(true))
            buffering.set_value();
    }
    void onBytesReceived(int64_t count) override { received += count; }
    void onStreamCached() override {
        if (++cached == 1)
            whole.set_value();
    }
};

struct HttpReaders : testing::Test {
    test::FileServer server;
    std::shared_ptr<Events> events = std::make_shared<Events>();
    std::stop_source stop;
    const std::string song = randomBytes(1'000'000);
    const std::string cache = (test::scratchFolder() / "stream.mp3").string();

    void SetUp() override { std::filesystem::remove(cache); }

    std::shared_ptr<HttpStreamSettings> settings(const std::string& path) {
        auto result = std::make_shared<HttpStreamSettings>();
        result->address = server.address(path);
        result->observer = events;
        result->patience = 400ms;
        return result;
    }
    std::unique_ptr<DataReader> window(const std::string& path = "/song") {
        return std::make_unique<HttpWindowReader>(settings(path), stop.get_token());
    }
    std::unique_ptr<DataReader> cached(const std::string& path = "/song") {
        return std::make_unique<CachedHttpReader>(settings(path), cache, stop.get_token());
    }
    void waitUntilCached() {
        ASSERT_EQ(events->whole.get_future().wait_for(20s), std::future_status::ready);
        EXPECT_TRUE(test::readFile(cache) == song);
    }
};

// All bytes from `position` on, up to `size`; what was read before a failure
// is followed by "!".
std::string readFrom(DataReader& reader, int64_t position, int64_t size = 1 << 30) {
    std::string bytes;
    uint8_t piece[10'000];
    while (int64_t(bytes.size()) < size) {
        const int32_t count =
            reader.readAt(position + int64_t(bytes.size()), piece,
                          int32_t(std::min<int64_t>(sizeof piece, size - int64_t(bytes.size()))));
        if (count < 0)
            return bytes + "!";
        if (count == 0)
            break;
        bytes.append(reinterpret_cast<char*>(piece), size_t(count));
    }
    return bytes;
}

TEST_F(HttpReaders, GiveTheFileFromAnywhere) {
    const std::string large = randomBytes(5'000'000);
    server.put("/song", {large});
    server.put("/plain", {large, "\"first\"", false}); // ranges are overlooked
    for (const char* path : {"/song", "/plain"}) {
        std::unique_ptr<DataReader> readers[] = {window(path), cached(path)};
        for (auto& reader : readers) {
            EXPECT_TRUE(readFrom(*reader, 0, 10) == large.substr(0, 10));
            EXPECT_EQ(reader->size(), 5'000'000);
            for (const int64_t position : {4'900'000, 100, 2'500'000, 2'400'000, 4'999'999})
                EXPECT_TRUE(readFrom(*reader, position, 600'000) == large.substr(size_t(position), 600'000));
            EXPECT_EQ(readFrom(*reader, 5'000'000), "");
            EXPECT_EQ(readFrom(*reader, 6'000'000), "");
        }
    }
    EXPECT_EQ(events->status, 200);
}

// Answers each connection with the bytes that `reply` makes of its request, for
// servers that no library would write.
class RawServer {
public:
    explicit RawServer(std::function<std::string(const std::string&)> reply) : reply_(std::move(reply)) {
        sockaddr_in place{
            .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t size = sizeof place;
        if (::bind(socket_, reinterpret_cast<sockaddr*>(&place), size) != 0 || ::listen(socket_, 8) != 0 ||
            ::getsockname(socket_, reinterpret_cast<sockaddr*>(&place), &size) != 0)
            throw std::runtime_error("no port");
        address = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port)) + "/song";
        thread_ = std::jthread([this] { serve(); });
    }
    ~RawServer() {
        ::shutdown(socket_, SHUT_RDWR); // ends accept()
        thread_.join();
        ::close(socket_);
    }

    std::string address;

private:
    void serve() {
        for (int client; (client = ::accept(socket_, nullptr, nullptr)) >= 0; ::close(client)) {
            std::string request(4096, '\0');
            request.resize(size_t(std::max<ssize_t>(0, ::recv(client, request.data(), request.size(), 0))));
            const std::string answer = reply_(request);
            for (size_t sent = 0; sent < answer.size();) {
                const ssize_t count =
                    ::send(client, answer.data() + sent, answer.size() - sent, MSG_NOSIGNAL);
                if (count <= 0)
                    break;
                sent += size_t(count);
            }
        }
    }

    std::function<std::string(const std::string&)> reply_;
    int socket_ = ::socket(AF_INET, SOCK_STREAM, 0);
    std::jthread thread_;
};

TEST_F(HttpReaders, UnderstandRadioServers) {
    const RawServer radio([&](const std::string&) { return "ICY 200 OK\r\nicy-name: Jazz\r\n\r\n" + song; });
    auto request = settings("");
    request->address = radio.address;
    HttpWindowReader reader(request, stop.get_token());
    EXPECT_TRUE(readFrom(reader, 0) == song);
    EXPECT_EQ(reader.httpStatus(), 200);
}

TEST_F(HttpReaders, UnderstandRangesOfAnUntoldTotal) {
    const std::string large = randomBytes(3'000'000);
    const RawServer server([&](const std::string& asked) {
        const size_t range = asked.find("bytes=");
        const size_t from = range == std::string::npos ? 0 : std::stoul(asked.substr(range + 6));
        return (from == 0 ? std::string("HTTP/1.1 200 OK")
                          : "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes " + std::to_string(from) +
                                "-2999999/*") +
               "\r\nConnection: close\r\nContent-Length: " + std::to_string(large.size() - from) +
               "\r\n\r\n" + large.substr(from);
    });
    auto request = settings("");
    request->address = server.address;
    HttpWindowReader reader(request, stop.get_token());
    for (const int64_t position : {0, 2'500'000})
        EXPECT_TRUE(readFrom(reader, position, 1000) == large.substr(size_t(position), 1000));
}

// The connection breaks where the last piece should say that it is the last.
TEST_F(HttpReaders, EndWhereAServerOfUntoldSizeHasNoMore) {
    const RawServer server([&](const std::string& asked) {
        return asked.find("bytes=1000000-") != std::string::npos
                   ? "HTTP/1.1 416 Range Not Satisfiable\r\nContent-Length: 4\r\nConnection: "
                     "close\r\n\r\nnone"
                   : "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nF4240\r\n" + song + "\r\n";
    });
    auto request = settings("");
    request->address = server.address;
    HttpWindowReader reader(request, stop.get_token());
    EXPECT_TRUE(readFrom(reader, 0) == song);
}

TEST_F(HttpReaders, TakeTheConnectionOfTheSongBefore) {
    server.put("/song", {song});
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(readFrom(*window(), 0) == song);
    ASSERT_EQ(server.requests().size(), 2u);
    EXPECT_EQ(server.requests()[0].connection, server.requests()[1].connection);
}

// Some servers end an idle connection with a 408, which the next request would take for its answer.
TEST_F(HttpReaders, AskAgainBehindAServersGoodbye) {
    server.put("/song", {.bytes = song, .once = true});
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(readFrom(*window(), 0) == song);
}

TEST_F(HttpReaders, GoOnBehindALostConnection) {
    server.put("/song", {.bytes = song, .cutAt = 300'000});
    EXPECT_TRUE(readFrom(*window(), 0) == song);
    EXPECT_THAT(server.requests(), Contains(Field(&test::FileServer::Request::range, "bytes=300000-")));
    server.put("/song", {.bytes = song, .takesRanges = false, .cutAt = 300'000});
    EXPECT_TRUE(readFrom(*window(), 0) == song);
}

TEST_F(HttpReaders, GoOnWhenTheServerWasBusyInBetween) {
    int asked = 0;
    const RawServer server([&](const std::string&) {
        switch (asked++) {
        case 0:
            return "HTTP/1.1 200 OK\r\nContent-Length: 1000000\r\n\r\n" + song.substr(0, 300'000);
        case 1:
            return std::string("HTTP/1.1 503 Service Unavailable\r\nContent-Length: 4\r\n\r\nbusy");
        default:
            return "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes 300000-999999/1000000\r\n"
                   "Content-Length: 700000\r\n\r\n" +
                   song.substr(300'000);
        }
    });
    auto request = settings("");
    request->address = server.address;
    HttpWindowReader reader(request, stop.get_token());
    EXPECT_TRUE(readFrom(reader, 0) == song);
}

TEST_F(HttpReaders, RefuseAFileThatChangedInBetween) {
    for (const bool useCache : {false, true}) {
        server.put("/song", {.bytes = song, .cutAt = 300'000, .cuts = 1000});
        auto reader = useCache ? cached() : window();
        EXPECT_TRUE(readFrom(*reader, 0, 1000) == song.substr(0, 1000));
        server.put("/song", {randomBytes(900'000), "\"second\""});
        EXPECT_EQ(readFrom(*reader, 0).back(), '!');
    }
    EXPECT_EQ(events->cached, 0);
    EXPECT_LT(test::readFile(cache).size(), 300'000u);
}

TEST_F(HttpReaders, FailWithTheStatus) {
    server.put("/gone", {.bytes = "", .status = 410});
    server.put("/circle", {.bytes = "", .redirect = "/circle"});
    server.put("/there", {.bytes = "", .redirect = "/song"});
    server.put("/song", {song});
    server.put("/silent", {.bytes = song, .stallAt = 0});
    EXPECT_EQ(readFrom(*window("/there"), 0), song);
    for (const auto& [path, status] :
         {std::pair{"/missing", 404}, {"/gone", 410}, {"/circle", 0}, {"/silent", 0}}) {
        SCOPED_TRACE(path);
        auto direct = window(path);
        EXPECT_EQ(readFrom(*direct, 0), "!");
        EXPECT_EQ(direct->httpStatus(), status);
        EXPECT_EQ(readFrom(*cached(path), 0), "!");
    }
    EXPECT_EQ(events->cached, 0);
}

TEST_F(HttpReaders, WaitingEndsAtOnceWhenStopped) {
    server.put("/song", {.bytes = song, .stallAt = 500'000});
    for (const bool useCache : {false, true}) {
        events = std::make_shared<Events>();
        stop = {};
        auto request = settings("/song");
        request->patience = 1h;
        std::unique_ptr<DataReader> reader;
        if (useCache)
            reader = std::make_unique<CachedHttpReader>(request, cache, stop.get_token());
        else
            reader = std::make_unique<HttpWindowReader>(request, stop.get_token());
        auto read = std::async(std::launch::async, [&] { return readFrom(*reader, 0); });
        events->buffering.get_future().wait();
        stop.request_stop();
        ASSERT_EQ(read.wait_for(10s), std::future_status::ready);
        std::string bytes = read.get(); // a busy machine may have let it wait for earlier ones
        EXPECT_EQ(bytes.back(), '!');
        bytes.pop_back();
        EXPECT_TRUE(song.starts_with(bytes));
    }
}

TEST_F(HttpReaders, CacheGoesOnWhereItEnded) {
    server.put("/song", {.bytes = song, .cutAt = 300'000, .cuts = 1000});
    { EXPECT_TRUE(readFrom(*cached("/song?key=1"), 0) == song.substr(0, 300'000) + "!"); }
    server.put("/song", {song});
    {
        const auto reader = cached("/song?key=2");
        EXPECT_TRUE(readFrom(*reader, 0) == song);
        waitUntilCached();
    }
    EXPECT_EQ(server.requests().back().range, "bytes=300000-");
    EXPECT_EQ(server.requests().back().ifRange, "\"first\"");
    EXPECT_EQ(events->cached, 1);

    // Whole already: one byte tells that it is still the same.
    events = std::make_shared<Events>();
    EXPECT_TRUE(readFrom(*cached(), 0) == song);
    waitUntilCached();
    EXPECT_EQ(events->received, 1);
}

TEST_F(HttpReaders, CacheOfAnotherFileStartsAtZero) {
    const struct {
        const char* what;
        const char* path;
        const char* etag;
        int64_t had;
    } cases[] = {{"changed", "/song", "\"second\"", 300'000},
                 {"other quality", "/high", "\"first\"", 300'000},
                 {"too short", "/song", "\"first\"", 215'040}};
    for (const auto& [what, path, etag, had] : cases) {
        SCOPED_TRACE(what);
        events = std::make_shared<Events>();
        server.put("/song", {.bytes = randomBytes(1'000'001).substr(1), .cutAt = had, .cuts = 1000});
        { EXPECT_EQ(readFrom(*cached(), 0).size(), size_t(had) + 1); }
        events = std::make_shared<Events>();
        server.put(path, {song, etag});
        const auto reader = cached(path);
        EXPECT_TRUE(readFrom(*reader, 0) == song);
        waitUntilCached();
    }
}

TEST_F(HttpReaders, CacheFileMayVanish) {
    server.put("/song", {song});
    const auto reader = cached();
    waitUntilCached();
    std::filesystem::remove(cache);
    EXPECT_TRUE(readFrom(*reader, 0) == song);
}

TEST_F(HttpReaders, WithoutRoomForACacheFileTheStreamStillPlays) {
    server.put("/song", {song});
    CachedHttpReader reader(settings("/song"), "/no/such/folder/file", stop.get_token());
    EXPECT_TRUE(readFrom(reader, 0) == song);
    EXPECT_EQ(events->cached, 0);
}

} // namespace
} // namespace tonvale
