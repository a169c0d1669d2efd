/*
 * Checks when a song change becomes a desktop notification by playing the notification service on
 * the session bus. Desktop owns the service name on a connection of its own, records the arguments
 * of Notify calls and can send an action back. The tests feed SongChangeNotice directly or through
 * the player's item-changed notification. A notice is expected only once the application has
 * resigned active, so leave() comes before the calls that may show one. The fixed waits after the
 * first notice give a surplus one time to arrive.
 */
#include "PlayerViews/PlayBar/SongChangeNotice.h"
#include "../../Features/Player/Service/PlayerFixture.h"
#include "platform/ApplicationLifecycle.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusContext>
#include <QDBusMessage>
#include <QDBusVirtualObject>

using namespace Qt::StringLiterals;

namespace {

// The desktop's side, on a connection of its own.
class Desktop : public QDBusVirtualObject {
public:
    Desktop() : bus_(QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop")) {
        EXPECT_TRUE(bus_.registerService(name));
        EXPECT_TRUE(bus_.registerVirtualObject(path, this));
    }
    ~Desktop() override {
        bus_.unregisterObject(path);
        bus_.unregisterService(name);
        QDBusConnection::disconnectFromBus("desktop");
    }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        // False leaves the call unhandled, and QtDBus then answers it with an error itself.
        if (message.member() != "Notify"_L1)
            return false;
        shown << message.arguments();
        // The id in this reply is the one invoke() sends with its signal, so that an action
        // belongs to the notice just shown.
        bus.send(message.createReply(41U));
        return true;
    }
    void invoke(const QString& action) {
        QDBusMessage signal = QDBusMessage::createSignal(path, name, "ActionInvoked");
        signal << 41U << action;
        bus_.send(signal);
    }

    QList<QVariantList> shown;

private:
    const QString name = u"org.freedesktop.Notifications"_s, path = u"/org/freedesktop/Notifications"_s;
    QDBusConnection bus_;
};

struct SongChangeNoticeTest : PlayerFixture {
    using PlayerFixture::PlayerFixture;
    void leave() {
        // The spy exists before the window closes, as the signal may come during close(). wait()
        // sees only later signals, hence the look at isEmpty() first.
        QSignalSpy left(&platform::ApplicationLifecycle::instance(),
                        &platform::ApplicationLifecycle::didResignActive);
        window.close(); // the music goes on
        ASSERT_TRUE(!left.isEmpty() || left.wait());
    }
};

struct AfterAStart : SongChangeNoticeTest {
    AfterAStart() : SongChangeNoticeTest([] { keepQueue({1001, 1002}); }) {}
};

} // namespace

TEST_F(SongChangeNoticeTest, TellsWhoeverIsElsewhereAndOffersTheNextSong) {
    list().addSongIdArray({1001, 1002}, LQSongPlaylist::Replace);
    player.play(0);
    playing();
    Desktop desktop;
    SongChangeNotice notice(nullptr);
    LQSimpleSongVM song(player.currentSong());
    song.songName = u"<b>&"_s;
    QImage cover(8, 8, QImage::Format_RGB32);
    cover.fill(Qt::red);

    notice.songDidChange(LQSimpleSongVM(), cover);
    notice.songDidChange(song, cover);
    QTest::qWait(100);
    EXPECT_EQ(desktop.shown.size(), 0); // in front

    leave();
    notice.songDidChange(song, cover); // its preparation has ended
    // The call before repeats the song already given while the window was in front, and this one
    // brings a new id. Exactly one notice may come of the two.
    song.songId = "1002";
    notice.songDidChange(song, cover);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !desktop.shown.isEmpty(); }));
    QTest::qWait(100);
    ASSERT_EQ(desktop.shown.size(), 1);
    const QVariantList message = desktop.shown[0];
    // Notify's arguments go by position: 3 is the summary, 4 the body, 5 the actions as key and
    // label in turn, 6 the hints. The body may hold markup, so the song's name is escaped there,
    // while the summary and the label keep it as it is.
    EXPECT_EQ(message[3], "<b>&");
    EXPECT_EQ(message[4], song.artistName + " - &lt;b&gt;&amp;");
    EXPECT_EQ(message[5].toStringList(), QStringList({"default", "<b>&", "next", u"下一首"_s}));
    EXPECT_TRUE(qdbus_cast<QVariantMap>(message[6]).contains("image-data"));

    engine->takeCalls();
    desktop.invoke("next");
    QTest::qWait(300);
    EXPECT_TRUE(opened().isEmpty());
    playing();
    EXPECT_EQ(player.currentSong()->songId, 1002);
}

TEST_F(AfterAStart, TellsOfTheNextSongThoughNobodySaidPlay) {
    Desktop desktop;
    SongChangeNotice notice(nullptr);
    leave();
    const auto show = [&](const auto&) { notice.songDidChange(LQSimpleSongVM(player.currentSong()), {}); };
    platform::NotificationCenter::defaultCenter().addObserver(&notice, LQPlayItemChangedNotification, show);
    // This call for the restored song has to stay silent. If it showed a notice too, the count at
    // the end would be 2.
    notice.songDidChange(LQSimpleSongVM(player.currentSong()), {}); // of the last run
    player.playNext();
    playing();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !desktop.shown.isEmpty(); }));
    QTest::qWait(100);
    EXPECT_EQ(desktop.shown.size(), 1);
}
