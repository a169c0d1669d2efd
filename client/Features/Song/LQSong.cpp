/*
 * Reads the fields that all songs share and carries them into copies. A copy is first built from
 * the stored record and then gets the current fields, so later edits win over the record.
 */
#include "LQSong.h"

#include "RecordText.h"

using namespace Qt::StringLiterals;

void LQSong::readSong(const QVariantMap& record) {
    sourceDictionary_ = record;
    songId = record.value(u"songId"_s).toLongLong();
    songName = textIn(record, u"songName"_s);
    // At least one second: 215999 ms give 215, while 500 ms or a missing length give 1.
    length = quint64(std::max<qint64>(1, record.value(u"length"_s).toLongLong() / 1000)); // it is in ms
    singers = textIn(record, u"singers"_s);
    albumId = record.value(u"albumId"_s).toULongLong();
    albumName = textIn(record, u"albumName"_s);
    albumLogo = textIn(record, u"albumLogo"_s);
    artistId = record.value(u"artistId"_s).toULongLong();
    artistName = textIn(record, u"artistName"_s);
    artistLogo = textIn(record, u"artistLogo"_s);
}

std::shared_ptr<LQSong> LQSong::copy() const {
    auto copy = std::make_shared<LQSong>(sourceDictionary_);
    copyFieldsTo(*copy);
    return copy;
}

// A new field of LQSong must be added here too, or copies fall back to the record's value.
void LQSong::copyFieldsTo(LQSong& copy) const {
    copy.songId = songId;
    copy.songName = songName;
    copy.length = length;
    copy.singers = singers;
    copy.albumId = albumId;
    copy.albumName = albumName;
    copy.albumLogo = albumLogo;
    copy.artistId = artistId;
    copy.artistName = artistName;
    copy.artistLogo = artistLogo;
}
