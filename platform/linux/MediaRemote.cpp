/*
 * Presents the player on the session bus as an MPRIS media player, so that desktop controls can
 * show and steer it. Private holds the state; two adaptors offer it as D-Bus properties and turn
 * incoming calls into signals of MediaRemote, without touching the state themselves. It changes
 * through setSong, setPlayback and setVolume, which announce what is different. The running
 * position isn't announced: it is worked out on request from the last reported point and the time
 * since, and Seeked tells of jumps.
 */
#include "platform/MediaRemote.h"

#include "platform/Paths.h"

#include <QCoreApplication>
#include <QDBusAbstractAdaptor>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QElapsedTimer>
#include <QStringList>
#include <QVariantMap>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

const QString objectPath = u"/org/mpris/MediaPlayer2"_s;
const QString playerInterface = u"org.mpris.MediaPlayer2.Player"_s;
const QString noTrack = u"/org/mpris/MediaPlayer2/TrackList/NoTrack"_s;

// Object paths know few characters, song identifiers any.
QDBusObjectPath trackPath(const MediaRemote::Song& song) {
    // Hex digits are allowed in a path: "a:1" ends up as "s613a31". The leading "s" keeps the last
    // part from being empty, which D-Bus forbids, if the identifier is.
    return QDBusObjectPath(u"/com/pelora/macclient/song/s"_s +
                           QString::fromLatin1(song.identifier.toUtf8().toHex()));
}

} // namespace

struct MediaRemote::Private {
    std::optional<Song> song;
    State state = State::Stopped;
    double volume = 1;
    // Holds for the moment when sincePosition was started, so the two have to be set together.
    Time position{0};
    QElapsedTimer sincePosition;
    QDBusAbstractAdaptor* player = nullptr;

    Time currentPosition() const {
        if (state != State::Playing)
            return position;
        // Counts in microseconds, as MPRIS does. From 10 s, 2.5 s later, this gives 12500000; a
        // song of 12 s caps it at 12000000, while one without a known duration sets no limit.
        const Time now = position + Time(sincePosition.nsecsElapsed() / 1000);
        return song && song->duration.count() > 0 ? std::min(now, song->duration) : now;
    }

    void announce(const QStringList& properties) const {
        QVariantMap changed;
        // Reads through the adaptor, so listeners get the same values as a caller who asks. The
        // names must match its Q_PROPERTY lines, and the state must be updated before announce is
        // called.
        for (const QString& name : properties)
            changed[name] = player->property(name.toLatin1().constData());
        // Qt's adaptors don't send this signal by themselves when a property changes.
        auto message = QDBusMessage::createSignal(objectPath, u"org.freedesktop.DBus.Properties"_s,
                                                  u"PropertiesChanged"_s);
        message << playerInterface << changed << QStringList();
        QDBusConnection::sessionBus().send(message);
    }
};

class MediaRemoteRoot : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2")
    Q_PROPERTY(bool CanQuit MEMBER yes_ CONSTANT)
    Q_PROPERTY(bool CanRaise MEMBER yes_ CONSTANT)
    Q_PROPERTY(bool HasTrackList MEMBER no_ CONSTANT)
    Q_PROPERTY(QString Identity READ identity CONSTANT)
    Q_PROPERTY(QString DesktopEntry READ desktopEntry CONSTANT)
    Q_PROPERTY(QStringList SupportedUriSchemes MEMBER none_ CONSTANT)
    Q_PROPERTY(QStringList SupportedMimeTypes MEMBER none_ CONSTANT)
public:
    explicit MediaRemoteRoot(MediaRemote* remote) : QDBusAbstractAdaptor(remote), remote_(remote) {}

    QString identity() const { return QGuiApplication::applicationDisplayName(); }
    QString desktopEntry() const { return paths::bundleIdentifier(); }

public slots:
    void Raise() { emit remote_->raiseRequested(); }
    void Quit() { emit remote_->quitRequested(); }

private:
    MediaRemote* remote_;
    // MEMBER properties need a field to read from, even for fixed answers.
    bool yes_ = true;
    bool no_ = false;
    QStringList none_;
};

// Looks at Private through a reference, so each request sees the present state and nothing has to
// be copied here.
class MediaRemotePlayer : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2.Player")
    Q_PROPERTY(QString PlaybackStatus READ playbackStatus)
    Q_PROPERTY(double Rate READ rate WRITE setRate)
    Q_PROPERTY(double MinimumRate READ rate CONSTANT)
    Q_PROPERTY(double MaximumRate READ rate CONSTANT)
    Q_PROPERTY(QVariantMap Metadata READ metadata)
    Q_PROPERTY(double Volume READ volume WRITE setVolume)
    Q_PROPERTY(qlonglong Position READ position)
    Q_PROPERTY(bool CanGoNext READ hasSong)
    Q_PROPERTY(bool CanGoPrevious READ hasSong)
    Q_PROPERTY(bool CanPlay READ hasSong)
    Q_PROPERTY(bool CanPause READ hasSong)
    Q_PROPERTY(bool CanSeek READ canSeek)
    Q_PROPERTY(bool CanControl READ canControl CONSTANT)
public:
    explicit MediaRemotePlayer(MediaRemote* remote)
        : QDBusAbstractAdaptor(remote), remote_(remote), d_(*remote->d_) {}

    QString playbackStatus() const {
        switch (d_.state) {
        case MediaRemote::State::Playing:
            return u"Playing"_s;
        case MediaRemote::State::Paused:
            return u"Paused"_s;
        case MediaRemote::State::Stopped:
            break;
        }
        return u"Stopped"_s;
    }

    QVariantMap metadata() const {
        // A track identifier is given even without a song, as the path that MPRIS sets aside for
        // that.
        if (!d_.song)
            return {{u"mpris:trackid"_s, QVariant::fromValue(QDBusObjectPath(noTrack))}};
        QVariantMap fields{{u"mpris:trackid"_s, QVariant::fromValue(trackPath(*d_.song))},
                           {u"xesam:title"_s, d_.song->title}};
        // Fields without content are left out, so a client can tell that they are unknown.
        if (!d_.song->artist.isEmpty())
            fields[u"xesam:artist"_s] = QStringList(d_.song->artist);
        if (!d_.song->album.isEmpty())
            fields[u"xesam:album"_s] = d_.song->album;
        if (!d_.song->cover.isEmpty())
            fields[u"mpris:artUrl"_s] = d_.song->cover.toString(QUrl::FullyEncoded);
        if (d_.song->duration.count() > 0)
            fields[u"mpris:length"_s] = qlonglong(d_.song->duration.count());
        return fields;
    }

    double rate() const { return 1; }
    void setRate(double) {} // there is one speed only
    double volume() const { return d_.volume; }
    // The value isn't stored here: clients hear of a new volume once MediaRemote::setVolume is
    // called with it.
    void setVolume(double volume) { emit remote_->changeVolume(std::clamp(volume, 0.0, 1.0)); }
    qlonglong position() const { return d_.currentPosition().count(); }
    bool hasSong() const { return d_.song.has_value(); }
    bool canSeek() const { return d_.song && d_.song->duration.count() > 0; }
    bool canControl() const { return true; }

public slots:
    void PlayPause() { emit remote_->togglePlayPause(); }
    void Play() { emit remote_->play(); }
    void Pause() { emit remote_->pause(); }
    void Stop() { emit remote_->pause(); }
    void Next() { emit remote_->next(); }
    void Previous() { emit remote_->previous(); }

    void Seek(qlonglong offset) {
        if (!canSeek())
            return;
        // The offset is in microseconds and may be negative. In a song of 200 s, 10 s forward from
        // 195 s passes the end and asks for the next song; 10 s back from 3 s goes to 0.
        const auto target = d_.currentPosition() + MediaRemote::Time(offset);
        if (target > d_.song->duration)
            emit remote_->next();
        else
            emit remote_->changePosition(std::max(target, MediaRemote::Time(0)));
    }

    // Meant for the song that the caller saw; it may have changed since.
    void SetPosition(const QDBusObjectPath& track, qlonglong position) {
        // canSeek comes first because the rest needs a song. A position outside the song is
        // ignored, not moved to the nearest end.
        if (canSeek() && track == trackPath(*d_.song) && position >= 0 &&
            position <= d_.song->duration.count())
            emit remote_->changePosition(MediaRemote::Time(position));
    }

signals:
    void Seeked(qlonglong position);

private:
    MediaRemote* remote_;
    const MediaRemote::Private& d_;
};

MediaRemote::MediaRemote(QObject* parent) : QObject(parent), d_(std::make_unique<Private>()) {
    // The adaptors are children of this object and are deleted with it. They need d_, which the
    // player refers to, and have to exist before registerObject so that callers find their
    // interfaces.
    new MediaRemoteRoot(this);
    d_->player = new MediaRemotePlayer(this);
    auto bus = QDBusConnection::sessionBus();
    bus.registerObject(objectPath, this);
    // Without a bus, interface() is null. QueueService waits in line for the name instead of
    // failing when it is taken.
    if (bus.isConnected()) // a client that is ending may still have the name
        bus.interface()->registerService(u"org.mpris.MediaPlayer2."_s + QCoreApplication::applicationName(),
                                         QDBusConnectionInterface::QueueService);
}

// Defined here because unique_ptr can delete Private only where its definition is known.
MediaRemote::~MediaRemote() = default;

void MediaRemote::setSong(const std::optional<Song>& song) {
    // The new song is stored before the comparison ends, so announce already reads the new values.
    if (std::exchange(d_->song, song) == song)
        return;
    d_->announce(
        {u"Metadata"_s, u"CanGoNext"_s, u"CanGoPrevious"_s, u"CanPlay"_s, u"CanPause"_s, u"CanSeek"_s});
}

void MediaRemote::setPlayback(State state, Time position) {
    using namespace std::chrono_literals;
    // Has to be measured before state and position are overwritten. Playing on from 10 s, the
    // expected position after 2 s is 12 s: a report of 12.2 s passes quietly, one of 40 s sends
    // Seeked.
    const bool jumped = std::chrono::abs(position - d_->currentPosition()) > 500ms;
    const bool changed = std::exchange(d_->state, state) != state;
    d_->position = position;
    // Restarted on each report, paused or not, so that the time before it isn't counted twice.
    d_->sincePosition.start();
    if (changed)
        d_->announce({u"PlaybackStatus"_s});
    if (jumped)
        emit static_cast<MediaRemotePlayer*>(d_->player)->Seeked(position.count());
}

void MediaRemote::setVolume(double volume) {
    if (std::exchange(d_->volume, volume) != volume)
        d_->announce({u"Volume"_s});
}

} // namespace platform

#include "MediaRemote.moc"
