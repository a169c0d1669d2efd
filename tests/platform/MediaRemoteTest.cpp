#include "platform/MediaRemote.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QEventLoop>
#include <QSignalSpy>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

using namespace std::chrono_literals;
using platform::MediaRemote;

namespace {

const QString player = u"org.mpris.MediaPlayer2.Player"_s;

// The desktop's side: another client of the same bus.
struct MediaRemoteTest : testing::Test {
    MediaRemote remote;
    QDBusConnection desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");

    QDBusMessage call(const QString& interface, const QString& method, const QVariantList& arguments = {}) {
        auto message =
            QDBusMessage::createMethodCall("org.mpris.MediaPlayer2." + QCoreApplication::applicationName(),
                                           "/org/mpris/MediaPlayer2", interface, method);
        message.setArguments(arguments);
        QDBusPendingCallWatcher answer(desktop.asyncCall(message));
        QEventLoop loop;
        QObject::connect(&answer, &QDBusPendingCallWatcher::finished, &loop, &QEventLoop::quit);
        loop.exec();
        return answer.reply();
    }
    QVariant property(const QString& name) {
        const auto answer = call("org.freedesktop.DBus.Properties", "Get", {player, name});
        return answer.arguments().value(0).value<QDBusVariant>().variant();
    }
    QVariantMap metadata() { return qdbus_cast<QVariantMap>(property("Metadata")); }
    MediaRemote::Song song(const QString& identifier) const {
        return {identifier, "title", "artist", "album", QUrl("http://pictures/1.jpg"), 200s};
    }
};

} // namespace

TEST_F(MediaRemoteTest, TheDesktopSeesWhatPlays) {
    EXPECT_EQ(property("PlaybackStatus"), "Stopped");
    EXPECT_EQ(property("CanPlay"), false);
    remote.setSong(song("a/b 歌"));
    remote.setPlayback(MediaRemote::State::Paused, 12s);
    EXPECT_EQ(property("PlaybackStatus"), "Paused");
    EXPECT_EQ(property("Position").toLongLong(), 12'000'000);
    EXPECT_EQ(property("CanPlay"), true);
    EXPECT_EQ(metadata()["xesam:title"], "title");
    EXPECT_EQ(metadata()["xesam:artist"].toStringList(), QStringList("artist"));
    EXPECT_EQ(metadata()["mpris:length"].toLongLong(), 200'000'000);
}

TEST_F(MediaRemoteTest, KeysArriveAsWishes) {
    remote.setSong(song("1"));
    const std::pair<const char*, void (MediaRemote::*)()> keys[] = {
        {"PlayPause", &MediaRemote::togglePlayPause},
        {"Play", &MediaRemote::play},
        {"Pause", &MediaRemote::pause},
        {"Stop", &MediaRemote::pause},
        {"Next", &MediaRemote::next},
        {"Previous", &MediaRemote::previous}};
    for (const auto& [method, wish] : keys) {
        QSignalSpy spy(&remote, wish);
        call(player, method);
        EXPECT_EQ(spy.size(), 1) << method;
    }
}

TEST_F(MediaRemoteTest, PositionsOutsideTheSongAreRefused) {
    remote.setSong(song("1"));
    remote.setPlayback(MediaRemote::State::Paused, 20s);
    std::vector<std::chrono::microseconds> wishes;
    QObject::connect(&remote, &MediaRemote::changePosition, &remote, [&](auto to) { wishes.push_back(to); });
    QSignalSpy next(&remote, &MediaRemote::next);

    const QVariant track = QVariant::fromValue(metadata()["mpris:trackid"].value<QDBusObjectPath>());
    const QVariant other = QVariant::fromValue(QDBusObjectPath("/another/song"));
    call(player, "SetPosition", {track, 30'000'000LL});
    call(player, "SetPosition", {track, 200'000'001LL});
    call(player, "SetPosition", {track, -1LL});
    call(player, "SetPosition", {other, 40'000'000LL});
    call(player, "Seek", {5'000'000LL});
    call(player, "Seek", {-60'000'000LL});
    EXPECT_THAT(wishes, testing::ElementsAre(30s, 25s, 0s));
    call(player, "Seek", {190'000'000LL});
    EXPECT_EQ(next.size(), 1);

    auto endless = song("2");
    endless.duration = {};
    remote.setSong(endless);
    call(player, "Seek", {5'000'000LL});
    EXPECT_EQ(wishes.size(), 3U);
    EXPECT_EQ(property("CanSeek"), false);
}
