// Songs one after the other, as the listener hears them: tests/support/desktop bench_queue [changes]
//
// Streams tones from loopback through the player service into the null sink and
// looks at what the sink got: how much of each song, the silence between two,
// and how long "next" takes. (The sink's recording misses the first milliseconds
// of a new connection to the sound server, which are the first song's.) Then
// plays short songs and looks at memory and threads.
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Service/LQPlayerService.h"
#include "platform/MainThread.h"

#include <httplib.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTimer>

#include <cmath>
#include <thread>

namespace {

// Measures playing from the outside: a local HTTP server makes sine tones, the player service
// plays them, and a recording process returns what reached the sink. Three measurements run in
// turn on one shared player, each with its own server and song list. Sound and silence are found
// by sample index in the recording, so a time is a count of samples divided by this rate. The
// recorder's command line repeats the number and has to change with it. Waiting is done in event
// loops, so that signals and timers get through meanwhile.
constexpr int rate = 44100;

// A second of a tone that is its own for the first songs, as WAV.
std::string tone(double seconds, double frequency) {
    // A frame is four bytes, 16 bits for each of two channels: 0.05 s gives 2205 frames and 8820
    // bytes of sound.
    const auto frames = uint32_t(seconds * rate);
    std::string wav;
    // Lowest byte first, as WAV wants it: 44100 in four bytes becomes 44 AC 00 00.
    const auto put = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            wav.push_back(char(value >> (8 * i)));
    };
    wav += "RIFF", put(36 + frames * 4, 4), wav += "WAVEfmt ", put(16, 4), put(1, 2), put(2, 2);
    put(rate, 4), put(rate * 4, 4), put(4, 2), put(16, 2), wav += "data", put(frames * 4, 4);
    for (uint32_t i = 0; i < frames; ++i) {
        // By way of int32_t, because a negative double can't be converted to an unsigned type
        // directly; put() then keeps the low two bytes, the 16-bit sample.
        const auto sample = uint32_t(int32_t(12000 * std::sin(2 * M_PI * frequency * i / rate)));
        put(sample, 2), put(sample, 2);
    }
    return wav;
}

struct Songs {
    explicit Songs(double seconds) : seconds(seconds) {
        // Song 3 gets 400 + 120 = 520 Hz; from song 25 on the remainder starts over, so song 26
        // sounds like song 1. The lambda copies the constructor's parameter, not the member.
        server.Get(R"(/(\d+)\.wav)", [=](const httplib::Request& request, httplib::Response& response) {
            response.set_content(tone(seconds, 400 + 40 * std::stoi(request.matches[1]) % 1000), "audio/wav");
        });
        // Bound before the thread starts, so that known() can put the port into addresses straight
        // away.
        port = server.bind_to_any_port("127.0.0.1");
        thread = std::thread([this] { server.listen_after_bind(); });
    }
    ~Songs() {
        // Ends listen_after_bind(), without which join() would wait forever.
        server.stop();
        thread.join();
    }
    // Their details are known, as those of a page's songs are.
    QStringList known(int count) const {
        const QVariantList everybody{QVariantMap{{"purpose", 1}, {"upgradeRole", 0}}};
        QStringList songIds;
        for (int id = 1; id <= count; ++id) {
            songIds << QString::number(id);
            const QString address = QString("http://127.0.0.1:%1/%2.wav").arg(port).arg(id);
            const QVariantMap file{{"quality", "h"}, {"listenFile", address}, {"expire", 4.1e12}};
            // The size has to agree with what tone() makes: 44 bytes of header and four for each
            // frame, 176444 for one second.
            const QVariantMap right{{"quality", "h"},
                                    {"isExist", true},
                                    {"filesize", qint64(seconds * rate) * 4 + 44}, // kept once it's heard
                                    {"operationVOs", everybody}};
            LQRemoteSongDataCenter::sharedInstance().storeSongs(
                {std::make_shared<LQRemoteSong>(QVariantMap{{"songId", id},
                                                            {"length", seconds * 1000},
                                                            {"listenFiles", QVariantList{file}},
                                                            {"purviewRoleVOs", QVariantList{right}}})});
        }
        return songIds;
    }
    const double seconds;
    httplib::Server server;
    int port = 0;
    std::thread thread;
};

// What the sink plays.
class Recorder {
public:
    Recorder() {
        process_.start("parec", {"-d", "test.monitor", "--format=s16le", "--rate=44100", "--channels=1",
                                 "--latency-msec=5"});
        // Waits for the first data, so that a song started after this is recorded from its
        // beginning.
        process_.waitForReadyRead();
    }
    ~Recorder() {
        process_.kill();
        process_.waitForFinished();
    }
    size_t now() { return read().size(); }
    // Appends what has arrived since the last call. Nothing is removed, so an index from now()
    // still fits later recordings.
    const std::vector<int16_t>& read() {
        const QByteArray data = process_.readAllStandardOutput();
        const auto* const first = reinterpret_cast<const int16_t*>(data.constData());
        samples_.insert(samples_.end(), first, first + data.size() / 2);
        return samples_;
    }

private:
    QProcess process_;
    std::vector<int16_t> samples_;
};

// Sample indices, the end not included: 4410 samples are 100 ms. Serves for silences as well.
struct Span {
    size_t begin, end;
    double milliseconds() const { return double(end - begin) * 1000 / rate; }
};

// Where there is sound; a tone passes through zero more often than once in 2 ms.
std::vector<Span> sounds(const std::vector<int16_t>& samples, size_t from = 0) {
    std::vector<Span> spans;
    for (size_t i = from; i < samples.size(); ++i) {
        if (std::abs(samples[i]) < 50)
            continue;
        // 88 samples, about 2 ms, may be quiet within one span. Half a wave of the lowest tone,
        // 400 Hz, takes 55, so zero crossings don't split it.
        if (spans.empty() || i - spans.back().end > rate / 500)
            spans.push_back({i, i});
        spans.back().end = i + 1;
    }
    return spans;
}

void runFor(int milliseconds) {
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

QByteArray ownStatus(const char* name) {
    QFile status("/proc/self/status");
    if (!status.open(QIODevice::ReadOnly))
        return {};
    for (const QByteArray& line : status.readAll().split('\n')) {
        if (line.startsWith(name))
            return line.mid(qsizetype(strlen(name)) + 1).simplified();
    }
    return {};
}

struct Player {
    // Declared before the service, which is built from it and given its ownership; this pointer is
    // for connecting and stopping.
    LQAudioListPlayer* const output = new LQAudioListPlayer;
    LQPlayerService service{std::unique_ptr<LQAudioListPlayer>(output)};
};

void playThrough(Player& player) {
    constexpr int count = 20;
    const Songs songs(1);
    Recorder recorder;
    int completed = 0;
    QEventLoop loop;
    // With the loop as context the connection ends together with this function's variables, which
    // the lambda refers to.
    QObject::connect(player.output, &LQAudioListPlayer::playCompleteWithPlayItem, &loop, [&] {
        if (++completed == count)
            loop.quit();
    });
    player.service.playWithSongIds(songs.known(count), "test");
    loop.exec();
    player.output->stop();
    // Lets the recorder deliver the end of the last song.
    runFor(200);

    const std::vector<Span> heard = sounds(recorder.read());
    double sound = 0, longest = 0;
    for (size_t i = 0; i < heard.size(); ++i) {
        sound += heard[i].milliseconds();
        if (i > 0)
            longest = std::max(longest, Span{heard[i - 1].end, heard[i].begin}.milliseconds());
    }
    printf("%d songs of 1000 ms: %.1f ms heard, %zu silences between them, the longest %.0f ms\n", count,
           sound, heard.size() - 1, longest);
}

void skip(Player& player) {
    // Ten seconds outlast the 700 ms between two changes, so a song doesn't end by itself.
    const Songs songs(10);
    Recorder recorder;
    player.service.playWithSongIds(songs.known(20), "test");
    runFor(1000);
    std::vector<double> waits;
    for (int i = 0; i < 20; ++i) {
        // Also reads away what was recorded before, so the search below starts at this index.
        const size_t clicked = recorder.now();
        player.service.playNext();
        runFor(700);
        // The old song's rest, a silence, the new song.
        const std::vector<Span> heard = sounds(recorder.read(), clicked);
        // The last span is taken for the new song, which needs more than 2 ms of silence before
        // it.
        waits.push_back(Span{clicked, heard.back().begin}.milliseconds());
    }
    std::ranges::sort(waits);
    printf("\"next\" is heard after: median %.0f ms, most %.0f ms\n", waits[waits.size() / 2], waits.back());
}

void playAnEvening(Player& player, int changes) {
    const Songs songs(0.05);
    player.service.playWithSongIds(songs.known(50), "test");
    for (const int end : {changes / 10, changes}) {
        QEventLoop loop;
        // Static, so the count goes on in the second pass: with 1000 changes the first stops at
        // 100 and the second 900 songs later. Growth between the two reports is what to look for.
        static int completed = 0;
        const auto connection =
            QObject::connect(player.output, &LQAudioListPlayer::playCompleteWithPlayItem, &loop, [&] {
                if (++completed == end)
                    loop.quit();
            });
        loop.exec();
        QObject::disconnect(connection);
        printf("after %d songs: %s, %s threads\n", end, ownStatus("VmRSS:").constData(),
               ownStatus("Threads:").constData());
    }
}

} // namespace

int main(int argc, char** argv) {
    const QApplication application(argc, argv);
    // Set before the service exists and the first song plays.
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    VNSDKConfiguration::shareInstance().setGateway(QUrl("http://127.0.0.1:9")); // nobody's
    LQPlaylistManager lists;
    Player player;
    playThrough(player);
    skip(player);
    playAnEvening(player, argc > 1 ? atoi(argv[1]) : 1000);
}
