/*
 * Runs the download client as a process of its own against a service with failures: five runs are
 * killed, the sixth ends by itself. The service's handlers share counters that decide which
 * answers fail and which files are cut, and note how many files are on their way at once. The test
 * follows each run by the numbers it prints, and in the end checks the stored songs themselves.
 */
#include "DevelopmentService.h"
#include "Files.h"
#include "Gateway.h"
#include "Library/LocalMusic/LQLocalSongManager.h"

#include <QFile>
#include <QProcess>
#include <QTest>
#include <gmock/gmock.h>

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

constexpr int songCount = 500;

// Every song has the same name and a content of its own.
std::string content(int id) {
    static const std::string sound = service::readFile("audio", "1001.mp3")->content.substr(0, 40'000);
    // The full stop makes the search at the end exact: "song 1" would be found in the content of
    // song 12 too, "song 1." isn't.
    return sound + "song " + std::to_string(id) + '.';
}

// Fails with every tenth answer and cuts every seventh file.
class TroubledService {
public:
    TroubledService() { start(0); }
    void restart() {
        // Read while the old service still exists. The new one gets the same port, so the client's
        // gateway and the download paths handed out before stay valid.
        const int port = service_->port();
        service_.reset();
        start(port);
    }
    QString url() const { return QString::fromStdString(service_->baseUrl()); }

    std::atomic<int> most = 0; // files on their way at once

private:
    void start(int port) {
        service_ = std::make_unique<service::DevelopmentService>(port);
        const auto song = [base = url()](int id) {
            return QJsonObject{{"songId", id},
                               {"songName", "Same"},
                               {"singers", "Same"},
                               {"quality", "h"},
                               {"downloadPath", base + u"/song-file/%1"_s.arg(id)}};
        };
        const auto answer = [this](const QJsonObject& data) {
            // One count for both handlers, which goes on after a restart: answers 10, 20, 30 and
            // so on fail, whichever song they are for.
            return ++answers_ % 10 ? service::GatewayAnswer::success(data)
                                   : service::GatewayAnswer::failure("FAIL_SYS_BUSY", "busy");
        };
        const std::string api = "wexo.nimbara.music.songservice.";
        service_->gateway().setHandler(api + "getsongs", [=](const service::GatewayCall& call) {
            QJsonArray songs;
            for (const QJsonValue& id : call.model["songIds"].toArray())
                songs.append(song(id.toVariant().toInt()));
            return answer({{"songs", songs}});
        });
        service_->gateway().setHandler(api + "downloadsong", [=](const service::GatewayCall& call) {
            return answer(song(call.model["songId"].toVariant().toInt()));
        });
        service_->server().Get("/song-file/(\\d+)", [this](const auto& request, auto& response) {
            const std::string file = content(std::stoi(request.matches[1]));
            const size_t end = ++files_ % 7 ? file.size() : file.size() / 2;
            most = std::max<int>(most, ++running_);
            response.set_content_provider(
                file.size(), "audio/mpeg",
                [file, end](size_t from, size_t length, auto& sink) {
                    // With 40,000 bytes of sound, song 12 has 40,008 bytes and is cut at 20,004,
                    // after pieces of 10,000, 10,000 and 4. The provider then returns false, which
                    // breaks off an answer that has announced the full size. For a whole file it
                    // returns true each time.
                    const size_t part = std::min({length, end - from, size_t(10'000)});
                    std::this_thread::sleep_for(std::chrono::milliseconds(2));
                    sink.write(file.data() + from, part);
                    return from + part < end || end == file.size();
                },
                [this](bool) { --running_; });
        });
    }

    std::unique_ptr<service::DevelopmentService> service_;
    std::atomic<int> answers_ = 0, files_ = 0, running_ = 0;
};

} // namespace

TEST(Downloads, SurviveABadServiceAndSuddenEnds) {
    TroubledService service;
    int inList = 0, local = 0;
    for (int run = 0; run < 6; ++run) {
        QProcess client;
        client.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        client.start(QStringLiteral(DOWNLOAD_CLIENT),
                     {service.url(), run ? u"0"_s : QString::number(songCount)});
        // 83, 166, 250, 333 and 416 songs for the runs that are killed, so each has to get further
        // than the one before.
        const int enough = (run + 1) * songCount / 6;
        bool isWhole = false;
        const auto reached = [&] {
            while (client.canReadLine()) {
                const QList<QByteArray> numbers = client.readLine().trimmed().split(' ');
                inList = numbers.value(0).toInt();
                local = numbers.value(1).toInt();
                isWhole |= inList + local == songCount;
            }
            // The last run is never stopped from here: its wait ends when the client has quit,
            // which it does with an empty list.
            return client.state() == QProcess::NotRunning || (run < 5 && isWhole && local >= enough);
        };
        ASSERT_TRUE(QTest::qWaitFor(reached, 120'000)) << run << ": " << inList << ' ' << local;
        EXPECT_TRUE(isWhole) << "the list was never true in run " << run;
        if (run < 5) {
            client.kill();
            client.waitForFinished();
        }
        if (run == 2)
            service.restart();
    }
    EXPECT_LE(service.most, 3);
    const auto songs = LQLocalSongManager::sharedInstance().localSongs();
    EXPECT_EQ(songs.size(), songCount);
    QSet<qint64> ids;
    for (const auto& song : songs) {
        QFile file(song->path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << song->path.toStdString();
        // The first 200 bytes are left out of the comparison. The rest includes the song's number
        // at the very end, so half a file or another song's content fails.
        EXPECT_TRUE(
            file.readAll().contains(QByteArray::fromStdString(content(int(song->songId)).substr(200))))
            << song->songId;
        ids << song->songId;
    }
    EXPECT_EQ(ids.size(), songCount);
}
