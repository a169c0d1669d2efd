#include "MusicRecords.h"

#include <QDateTime>

namespace service {

QString text(std::string_view view) {
    return QString::fromUtf8(view.data(), qsizetype(view.size()));
}

QString MusicRecords::cover(int id) const {
    return baseUrl + QString("/img/cover%1.jpg").arg(id);
}

QJsonObject MusicRecords::song(const Song& song) const {
    const Album& album = *find(albums(), song.albumId);
    const Artist& artist = *find(artists(), album.artistId);
    const QJsonArray allowed{QJsonObject{{"purpose", 1}, {"upgradeRole", 0}},
                             QJsonObject{{"purpose", 2}, {"upgradeRole", 0}}};
    const QString audio = baseUrl + QString("/audio/%1.mp3").arg(song.id);
    const auto tomorrow = double(QDateTime::currentMSecsSinceEpoch() + 24 * 3600 * 1000);
    QJsonArray files;
    QJsonArray rights;
    for (const char* quality : {"l", "h"}) {
        files.append(QJsonObject{
            {"listenFile", audio}, {"quality", quality}, {"expire", tomorrow}, {"format", "mp3"}});
        rights.append(QJsonObject{{"quality", quality}, {"isExist", true}, {"operationVOs", allowed}});
    }
    return {
        {"songId", song.id},
        {"songName", text(song.name)},
        {"length", song.seconds * 1000},
        {"singers", text(artist.name)},
        {"singerVOs", QJsonArray{QJsonObject{{"artistId", artist.id}, {"artistName", text(artist.name)}}}},
        {"albumId", album.id},
        {"albumName", text(album.name)},
        {"albumLogo", cover(album.id)},
        {"artistId", artist.id},
        {"artistName", text(artist.name)},
        {"listenFiles", files},
        {"purviewRoleVOs", rights}};
}

QJsonArray MusicRecords::songs(const std::vector<int>& ids) const {
    QJsonArray records;
    for (const int id : ids) {
        if (const Song* known = find(service::songs(), id))
            records.append(song(*known));
    }
    return records;
}

QJsonObject MusicRecords::album(const Album& album) const {
    return {{"albumId", album.id},
            {"albumName", text(album.name)},
            {"albumLogo", cover(album.id)},
            {"artistId", album.artistId},
            {"artistName", text(find(artists(), album.artistId)->name)}};
}

QJsonObject MusicRecords::artist(const Artist& artist) const {
    return {
        {"artistId", artist.id}, {"artistName", text(artist.name)}, {"artistLogo", cover(800 + artist.id)}};
}

QJsonObject MusicRecords::list(const EditorsList& list) const {
    return {{"listId", list.id},
            {"collectName", text(list.name)},
            {"collectLogo", cover(list.id)},
            {"description", text(list.description)},
            {"songCount", int(list.songs.size())}};
}

} // namespace service
