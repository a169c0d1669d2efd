/*
 * Reads the service's catalogue records into songs and answers which qualities exist and where
 * they are heard. Each record replaces the fields, the variants and the listening addresses
 * together, and the queries then search those lists. A variant says that a quality exists, while a
 * listen file holds its address, so one can be there without the other.
 */
#include "LQRemoteSong.h"

#include "RecordText.h"

using namespace Qt::StringLiterals;

// A record without "expire" gives the start of 1970, which playURLHasExpired counts as expired.
LQSongListenFile::LQSongListenFile(const QVariantMap& record)
    : listenFile(textIn(record, u"listenFile"_s)), quality(qualityFromLetter(record.value(u"quality"_s))),
      expire(QDateTime::fromMSecsSinceEpoch(record.value(u"expire"_s).toLongLong())),
      playVolume(record.value(u"playVolume"_s).toDouble()), format(textIn(record, u"format"_s)) {}

LQSongSinger::LQSongSinger(const QVariantMap& record)
    : artistId(record.value(u"artistId"_s).toULongLong()), artistName(textIn(record, u"artistName"_s)),
      alias(textIn(record, u"alias"_s)) {}

LQLyricInfo::LQLyricInfo(const QVariantMap& record)
    : lyricId(record.value(u"lyricId"_s).toULongLong()), lyricType(record.value(u"lyricType"_s).toInt()),
      lyricFile(textIn(record, u"lyricFile"_s)) {}

// The constructor takes the same two steps, so a new field belongs in readRemoteSong to be read
// both ways.
void LQRemoteSong::updateWithDictionary(const QVariantMap& record) {
    LQSong::updateWithDictionary(record);
    readRemoteSong(record);
}

void LQRemoteSong::readRemoteSong(const QVariantMap& record) {
    flag = record.value(u"flag"_s).toULongLong();
    cdSerial = record.value(u"cdSerial"_s).toULongLong();
    track = record.value(u"track"_s).toULongLong();
    pinyin = textIn(record, u"pinyin"_s);
    thirdpartyUrl = textIn(record, u"thirdpartyUrl"_s);
    needPayFlag = record.value(u"needPayFlag"_s).toInt();
    panFlag = record.value(u"panFlag"_s).toInt();
    musicType = record.value(u"musicType"_s).toLongLong();
    listenFiles = listIn<LQSongListenFile>(record, u"listenFiles"_s);
    composer = textIn(record, u"composer"_s);
    songwriters = textIn(record, u"songwriters"_s);
    arrangement = textIn(record, u"arrangement"_s);
    pace = record.value(u"pace"_s).toLongLong();
    gmtCreate = record.value(u"gmtCreate"_s).toLongLong() / 1000; // it is in ms
    offline = record.value(u"offline"_s).toBool();
    // The service sends a number, but only whether it differs from 0 is kept.
    downloadCount = record.value(u"downloadCount"_s).toLongLong() != 0;
    downloadPath = textIn(record, u"downloadPath"_s);
    originOffline = record.value(u"originOffline"_s).toBool();
    exclusive = record.value(u"exclusive"_s).toBool();
    id = record.value(u"id"_s).toLongLong();
    favFlag = quint64(record.value(u"favFlag"_s).toInt());
    fileFormat = textIn(record, u"fileFormat"_s);
    mvId = textIn(record, u"mvId"_s);
    subName = textIn(record, u"subName"_s);
    albumSubName = textIn(record, u"albumSubName"_s);
    albumSongCount = record.value(u"albumSongCount"_s).toULongLong();
    albumLanguage = textIn(record, u"albumLanguage"_s);
    singerVOs = listIn<LQSongSinger>(record, u"singerVOs"_s);
    artistAlbumCount = record.value(u"artistAlbumCount"_s).toULongLong();
    artistAlias = textIn(record, u"artistAlias"_s);
    bakSongId = record.value(u"bakSongId"_s).toULongLong();
    // A negative status wraps to a huge number, so it can't equal noCopyright by accident.
    copyState_ = quint64(record.value(u"songStatus"_s).toInt());
    variants_ = listIn<LQCopyVariant>(record, u"purviewRoleVOs"_s);
    // A missing key and a null value both skip the assignment, which is how earlier lyrics survive
    // an update.
    if (const QVariant lyrics = record.value(u"lyricInfo"_s); !lyrics.isNull())
        lyricInfo = std::make_shared<LQLyricInfo>(lyrics.toMap());
    if (const QVariant backup = record.value(u"bakSong"_s); !backup.isNull())
        bakSong = std::make_shared<LQSong>(backup.toMap());
}

// Only the last record is read again: lyrics or a backup song kept from an earlier one don't reach
// the copy.
std::shared_ptr<LQSong> LQRemoteSong::copy() const {
    auto copy = std::make_shared<LQRemoteSong>(sourceDictionary());
    copyFieldsTo(*copy);
    return copy;
}

// The result points into variants_, so an update of the song invalidates it.
const LQCopyVariant* LQRemoteSong::variantForQuality(qint64 quality) const {
    const auto found = std::ranges::find_if(variants_, [&](const LQCopyVariant& variant) {
        return variant.quality == quality && variant.exists;
    });
    return found == variants_.end() ? nullptr : &*found;
}

// Starts from what the listener may choose and strikes out what doesn't exist, so the order stays
// from standard to lossless.
QList<qint64> LQRemoteSong::availableQualities() const {
    QList<qint64> qualities{LQQualityStandard, LQQualityHigh, LQQualityLossless};
    qualities.removeIf([this](qint64 quality) { return !variantForQuality(quality); });
    return qualities;
}

// Null when no listen file has this quality; no other quality takes its place.
QString LQRemoteSong::listenUrlForQuality(qint64 quality) const {
    const auto found = std::ranges::find(listenFiles, quality, &LQSongListenFile::quality);
    return found == listenFiles.end() ? QString() : found->listenFile;
}

// The first file's date stands for the whole list, and an empty list counts as expired.
bool LQRemoteSong::playURLHasExpired() const {
    return listenFiles.isEmpty() || listenFiles[0].expire <= QDateTime::currentDateTimeUtc();
}
