/*
 * Turns catalogue entries into the JSON that clients get, fitted to one user. song() does the main
 * work: it goes through the table of copies, skips those without audio, asks right() what the user
 * lacks and gives an address only where nothing is lacking. songs() runs it over identifiers,
 * while album(), artist() and list() build shorter records. Nothing is kept between calls.
 */
#include "MusicRecords.h"

#include "Files.h"
#include "Lyrics.h"
#include "Users.h"

#include <QDateTime>

namespace service {
namespace {

// From the lowest quality to the highest: copy() steps back through this order, and the first
// entry is its fallback for an unknown quality.
constexpr Copy copies[] = {{"l", ".mp3", "mp3"}, {"h", "-high.mp3", "mp3"}, {"s", ".flac", "flac"}};

std::string fileName(const Song& song, const Copy& copy) {
    return std::to_string(song.id) + copy.ending;
}

// Members' songs need membership in every quality, free ones only in "s". The string_view makes ==
// compare text rather than pointers.
bool isForMembers(const Song& song, const Copy& copy) {
    return song.terms == Terms::Members ||
           (song.terms == Terms::Free && copy.quality == std::string_view("s"));
}

} // namespace

QString text(std::string_view view) {
    return QString::fromUtf8(view.data(), qsizetype(view.size()));
}

QString MusicRecords::cover(int id) const {
    return baseUrl + QString("/img/cover%1.jpg").arg(id);
}

QJsonObject MusicRecords::song(const Song& song) const {
    // The album and its artist must be in the catalogue, since both results are dereferenced at
    // once.
    const Album& album = *find(albums(), song.albumId);
    const Artist& artist = *find(artists(), album.artistId);
    const auto tomorrow = double(QDateTime::currentMSecsSinceEpoch() + 24 * 3600 * 1000);
    QJsonArray files;
    QJsonArray rights;
    for (const Copy& copy : copies) {
        const auto size = double(audioSize(fileName(song, copy)));
        if (size == 0)
            continue;
        // this-> is needed: the new variable is already in scope here and hides the method.
        const int right = this->right(song, copy);
        const auto purpose = [&](int number) {
            return QJsonObject{{"purpose", number},
                               {"upgradeRole", right},
                               {"needVip", isForMembers(song, copy)},
                               {"needPay", song.terms == Terms::Buyers}};
        };
        // A copy that exists is listed here whether or not the user may listen to it; its two
        // operations differ only in their purpose number.
        rights.append(QJsonObject{{"quality", copy.quality},
                                  {"filesize", size},
                                  {"isExist", true},
                                  {"operationVOs", QJsonArray{purpose(1), purpose(2)}}});
        if (right == 0)
            files.append(QJsonObject{{"listenFile", address(song, copy)},
                                     {"quality", copy.quality},
                                     {"expire", tomorrow},
                                     {"format", copy.format}});
    }
    // Artist pictures share the numbering of covers, shifted by 800: artist 3 gets cover803.jpg.
    QJsonObject record{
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
        {"artistLogo", cover(800 + artist.id)},
        {"songStatus", song.terms == Terms::Nobody ? 7 : 0},
        {"musicType", lyricType(song.id) == 0 ? 1 : 0},
        {"listenFiles", files},
        {"purviewRoleVOs", rights}};
    // Type 0, an instrumental, gets no lyricInfo, and its musicType above is 1.
    if (const int type = lyricType(song.id))
        record["lyricInfo"] = QJsonObject{{"lyricId", 90000 + song.id},
                                          {"lyricType", type},
                                          {"lyricFile", baseUrl + QString("/lyrics/%1").arg(song.id)}};
    return record;
}

// A vipGrade other than 0 counts as membership: for the "s" copy of a free song, grade 0 gives 3
// and grade 10 gives 0. Songs for buyers give 4 whatever the grade.
int MusicRecords::right(const Song& song, const Copy& copy) const {
    if (song.terms == Terms::Nobody)
        return 1;
    if (song.terms == Terms::Buyers)
        return 4;
    return isForMembers(song, copy) && user.vipGrade == 0 ? 3 : 0;
}

const Copy* MusicRecords::copy(const Song& song, const QString& quality, bool orLower) {
    const auto asked =
        std::ranges::find(copies, quality, [](const Copy& copy) { return QString(copy.quality); });
    // An unknown quality starts at "l". With orLower, "s" of a song that has only "l" steps over
    // "h" down to "l"; without it the result is null.
    const Copy* copy = asked == std::end(copies) ? copies : &*asked;
    while (orLower && copy > copies && audioSize(fileName(song, *copy)) == 0)
        --copy;
    return audioSize(fileName(song, *copy)) > 0 ? copy : nullptr;
}

QString MusicRecords::address(const Song& song, const Copy& copy) const {
    return baseUrl + "/audio/" + QString::fromStdString(fileName(song, copy));
}

QJsonArray MusicRecords::songs(const std::vector<int>& ids) const {
    QJsonArray records;
    // Order and duplicates of the identifiers are kept. The qualifier below is needed because the
    // member songs() hides the function.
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
