#include "platform/SystemMediaLibrary.h"

#include "platform/Paths.h"

#include <QCryptographicHash>
#include <QFile>
#include <QUrl>
#include <QXmlStreamReader>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

// Without a path when the song is gone, or isn't a file of this machine.
platform::MediaItem readSong(QXmlStreamReader& xml) {
    platform::MediaItem item;
    bool isGone = false; // its player keeps what it knew, in case the disk comes back
    while (xml.readNextStartElement()) {
        const QString name = xml.name().toString(),
                      text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (name == "title"_L1) {
            item.title = text;
        } else if (name == "artist"_L1) {
            item.artist = text;
        } else if (name == "album"_L1) {
            item.album = text;
        } else if (name == "duration"_L1) {
            item.seconds = text.toULongLong();
        } else if (name == "location"_L1) {
            item.path = QUrl(text).toLocalFile();
            const QByteArray digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256);
            item.persistentId = qFromBigEndian<quint64>(digest.constData());
        } else if (name == "hidden"_L1) {
            isGone = text != "0"_L1;
        }
    }
    if (isGone)
        item.path.clear();
    return item;
}

} // namespace

QList<platform::MediaItem> platform::systemMediaLibrarySongs() {
    QList<MediaItem> songs;
    QFile file(paths::applicationSupport() + u"/rhythmbox/rhythmdb.xml"_s);
    if (!file.open(QIODevice::ReadOnly))
        return songs;
    QXmlStreamReader xml(&file);
    xml.readNextStartElement();
    while (xml.readNextStartElement()) {
        if (xml.attributes().value("type"_L1) != "song"_L1)
            xml.skipCurrentElement();
        else if (const MediaItem song = readSong(xml); !song.path.isEmpty())
            songs << song;
    }
    return songs;
}
