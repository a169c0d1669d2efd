#include "platform/MediaRemote.h"

#include "platform/Paths.h"

#include <QCoreApplication>
#include <QDBusAbstractAdaptor>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QElapsedTimer>
#include <QStringList>
#include <QVariantMap>

namespace platform {

namespace {

const QString objectPath = QStringLiteral("/org/mpris/MediaPlayer2");
const QString playerInterface = QStringLiteral("org.mpris.MediaPlayer2.Player");
const QString noTrack = QStringLiteral("/org/mpris/MediaPlayer2/TrackList/NoTrack");

// Object paths know few characters, song identifiers any.
QDBusObjectPath trackPath(const MediaRemote::Song& song) {
    return QDBusObjectPath(QStringLiteral("/com/pelora/macclient/song/s") +
                           QString::fromLatin1(song.identifier.toUtf8().toHex()));
}

} // namespace

struct MediaRemote::Private {
    std::optional<Song> song;
    State state = State::Stopped;
    double volume = 1;
    Time position{0};
    QElapsedTimer sincePosition;
    QDBusAbstractAdaptor* player = nullptr;

    Time currentPosition() const {
        if (state != State::Playing)
            return position;
        const Time now = position + Time(sincePosition.nsecsElapsed() / 1000);
        return song && song->duration.count() > 0 ? std::min(now, song->duration) : now;
    }

    void announce(const QStringList& properties) const {
        QVariantMap changed;
        for (const QString& name : properties)
            changed[name] = player->property(name.toLatin1().constData());
        auto message =
            QDBusMessage::createSignal(objectPath, QStringLiteral("org.freedesktop.DBus.Properties"),
                                       QStringLiteral("PropertiesChanged"));
        message << playerInterface << changed << QStringList();
        QDBusConnection::sessionBus().send(message);
    }
};

class MediaRemoteRoot : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2")
    Q_PROPERTY(bool CanQuit MEMBER yes CONSTANT)
    Q_PROPERTY(bool CanRaise MEMBER yes CONSTANT)
    Q_PROPERTY(bool HasTrackList MEMBER no CONSTANT)
    Q_PROPERTY(QString Identity READ identity CONSTANT)
    Q_PROPERTY(QString DesktopEntry READ desktopEntry CONSTANT)
    Q_PROPERTY(QStringList SupportedUriSchemes MEMBER none CONSTANT)
    Q_PROPERTY(QStringList SupportedMimeTypes MEMBER none CONSTANT)
public:
    explicit MediaRemoteRoot(MediaRemote* remote) : QDBusAbstractAdaptor(remote), remote(remote) {}

    QString identity() const { return QGuiApplication::applicationDisplayName(); }
    QString desktopEntry() const { return paths::bundleIdentifier(); }

public slots:
    void Raise() { emit remote->raiseRequested(); }
    void Quit() { emit remote->quitRequested(); }

private:
    MediaRemote* remote;
    bool yes = true;
    bool no = false;
    QStringList none;
};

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
        : QDBusAbstractAdaptor(remote), remote(remote), d(*remote->d) {}

    QString playbackStatus() const {
        switch (d.state) {
        case MediaRemote::State::Playing:
            return QStringLiteral("Playing");
        case MediaRemote::State::Paused:
            return QStringLiteral("Paused");
        case MediaRemote::State::Stopped:
            break;
        }
        return QStringLiteral("Stopped");
    }

    QVariantMap metadata() const {
        if (!d.song)
            return {{QStringLiteral("mpris:trackid"), QVariant::fromValue(QDBusObjectPath(noTrack))}};
        QVariantMap fields{{QStringLiteral("mpris:trackid"), QVariant::fromValue(trackPath(*d.song))},
                           {QStringLiteral("xesam:title"), d.song->title}};
        if (!d.song->artist.isEmpty())
            fields[QStringLiteral("xesam:artist")] = QStringList(d.song->artist);
        if (!d.song->album.isEmpty())
            fields[QStringLiteral("xesam:album")] = d.song->album;
        if (!d.song->cover.isEmpty())
            fields[QStringLiteral("mpris:artUrl")] = d.song->cover.toString(QUrl::FullyEncoded);
        if (d.song->duration.count() > 0)
            fields[QStringLiteral("mpris:length")] = qlonglong(d.song->duration.count());
        return fields;
    }

    double rate() const { return 1; }
    void setRate(double) {} // there is one speed only
    double volume() const { return d.volume; }
    void setVolume(double volume) { emit remote->changeVolume(std::clamp(volume, 0.0, 1.0)); }
    qlonglong position() const { return d.currentPosition().count(); }
    bool hasSong() const { return d.song.has_value(); }
    bool canSeek() const { return d.song && d.song->duration.count() > 0; }
    bool canControl() const { return true; }

public slots:
    void PlayPause() { emit remote->togglePlayPause(); }
    void Play() { emit remote->play(); }
    void Pause() { emit remote->pause(); }
    void Stop() { emit remote->pause(); }
    void Next() { emit remote->next(); }
    void Previous() { emit remote->previous(); }

    void Seek(qlonglong offset) {
        if (!canSeek())
            return;
        const auto target = d.currentPosition() + MediaRemote::Time(offset);
        if (target > d.song->duration)
            emit remote->next();
        else
            emit remote->changePosition(std::max(target, MediaRemote::Time(0)));
    }

    // Meant for the song that the caller saw; it may have changed since.
    void SetPosition(const QDBusObjectPath& track, qlonglong position) {
        if (canSeek() && track == trackPath(*d.song) && position >= 0 && position <= d.song->duration.count())
            emit remote->changePosition(MediaRemote::Time(position));
    }

signals:
    void Seeked(qlonglong position);

private:
    MediaRemote* remote;
    const MediaRemote::Private& d;
};

MediaRemote::MediaRemote(QObject* parent) : QObject(parent), d(std::make_unique<Private>()) {
    new MediaRemoteRoot(this);
    d->player = new MediaRemotePlayer(this);
    auto bus = QDBusConnection::sessionBus();
    bus.registerObject(objectPath, this);
    bus.registerService(QStringLiteral("org.mpris.MediaPlayer2.") + QCoreApplication::applicationName());
}

MediaRemote::~MediaRemote() = default;

void MediaRemote::setSong(const std::optional<Song>& song) {
    if (std::exchange(d->song, song) == song)
        return;
    d->announce({QStringLiteral("Metadata"), QStringLiteral("CanGoNext"), QStringLiteral("CanGoPrevious"),
                 QStringLiteral("CanPlay"), QStringLiteral("CanPause"), QStringLiteral("CanSeek")});
}

void MediaRemote::setPlayback(State state, Time position) {
    using namespace std::chrono_literals;
    const bool jumped = std::chrono::abs(position - d->currentPosition()) > 500ms;
    const bool changed = std::exchange(d->state, state) != state;
    d->position = position;
    d->sincePosition.start();
    if (changed)
        d->announce({QStringLiteral("PlaybackStatus")});
    if (jumped)
        emit static_cast<MediaRemotePlayer*>(d->player)->Seeked(position.count());
}

void MediaRemote::setVolume(double volume) {
    if (std::exchange(d->volume, volume) != volume)
        d->announce({QStringLiteral("Volume")});
}

} // namespace platform

#include "MediaRemote.moc"
