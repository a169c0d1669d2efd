/*
 * Adds to a song what local music knows of it, and translates it into the map that hosted pages
 * read. Reading and copying both do the LQSong part first and their own fields after it.
 */
#include "LQLocalSong.h"

using namespace Qt::StringLiterals;

void LQLocalSong::updateWithDictionary(const QVariantMap& record) {
    LQSong::updateWithDictionary(record);
    readLocalSong(record);
}

void LQLocalSong::readLocalSong(const QVariantMap& record) {
    audioId = record.value(u"audioId"_s).toLongLong();
    gmtCreate = record.value(u"gmtCreate"_s).toDouble();
}

// The record can't supply path, and a song built field by field has no record, so the fields are
// copied over whatever was read from it.
std::shared_ptr<LQSong> LQLocalSong::copy() const {
    auto copy = std::make_shared<LQLocalSong>(sourceDictionary());
    copyFieldsTo(*copy);
    copy->audioId = audioId;
    copy->path = path;
    copy->gmtCreate = gmtCreate;
    return copy;
}

QVariantMap LQLocalSong::toH5Dictionary() const {
    QString logo = albumLogo;
    if (logo.startsWith("file://"_L1))
        logo.replace("file://"_L1, "imgfile://"_L1); // pages may not read files
    // Pages get the length in ms: 215 seconds become 215000.
    QVariantMap song{
        {u"songId"_s, songId},
        {u"audioId"_s, audioId},
        {u"albumId"_s, albumId},
        {u"artistId"_s, artistId},
        {u"singerVOs"_s,
         QVariantList{QVariantMap{{u"artistId"_s, artistId},
                                  {u"artistName"_s, artistName.isEmpty() ? u"未知艺人"_s : artistName}}}},
        {u"length"_s, length * 1000}};
    // Empty texts are left out, so a page finds no key; only singerVOs carries a placeholder name.
    for (const auto& [key, text] : {std::pair{u"songName"_s, songName},
                                    {u"albumName"_s, albumName},
                                    {u"artistName"_s, artistName},
                                    {u"artistLogo"_s, artistLogo},
                                    {u"singers"_s, singers},
                                    {u"albumLogo"_s, logo}})
        if (!text.isEmpty())
            song.insert(key, text);
    return song;
}
