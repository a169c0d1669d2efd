/*
 * Writes the accounts to a JSON file and reads them back. save() turns each user into an object
 * with json(), and load() reverses that with userOf(), so a new field of User has to be added to
 * both. Sign-outs and the next list number go along, because tokens and list identifiers outlast a
 * restart. Accounts keep their order, as the guest is whoever comes first.
 */
#include "Users.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSaveFile>

// Accounts in a file, so that a listener finds their lists again after a restart.
namespace service {
namespace {

QJsonArray json(const auto& numbers) {
    QJsonArray array;
    for (const int number : numbers)
        array.append(number);
    return array;
}

// Clearing comes first because a new User already has list 601 among its favorites; otherwise it
// would return after being removed. Inserting at the end works for vectors and sets alike.
void read(const QJsonValue& array, auto& numbers) {
    numbers.clear();
    for (const QJsonValue& number : array.toArray())
        numbers.insert(numbers.end(), number.toInt());
}

QJsonObject json(const User& user) {
    QJsonObject lists;
    // JSON keys are strings, so list numbers are written as text and converted back in userOf().
    for (const auto& [id, list] : user.lists)
        lists[QString::number(id)] =
            QJsonObject{{"name", list.name}, {"logo", list.logo}, {"songs", json(list.songs)}};
    // The sign carries the flag: song 1005 removed is -1005, and userOf() splits it again into
    // false and 1005. This needs identifiers above 0.
    QJsonArray changes; // negative: removed
    for (const auto& [added, songId] : user.favoriteChanges)
        changes.append(added ? songId : -songId);
    return {{"id", user.id},
            {"account", user.account},
            {"name", user.name},
            {"password", user.password},
            {"vipGrade", user.vipGrade},
            {"level", user.level},
            {"visits", user.visits},
            {"verified", user.verified},
            {"lists", lists},
            {"favoriteLists", json(user.favoriteLists)},
            {"favoriteAlbums", json(user.favoriteAlbums)},
            {"favoriteSongs", json(user.favoriteSongs)},
            {"favoriteChanges", changes},
            {"heardSongs", json(user.heardSongs)}};
}

User userOf(const QJsonObject& record) {
    // A field missing from the record becomes 0, empty or false, not the default that User
    // declares: without "verified" the account counts as unverified.
    User user{.id = record["id"].toInt(),
              .account = record["account"].toString(),
              .name = record["name"].toString(),
              .password = record["password"].toString(),
              .vipGrade = record["vipGrade"].toInt(),
              .level = record["level"].toInt(),
              .visits = record["visits"].toInt(),
              .verified = record["verified"].toBool()};
    const QJsonObject lists = record["lists"].toObject();
    for (const QString& id : lists.keys()) {
        const QJsonObject list = lists[id].toObject();
        SongList& own = user.lists[id.toInt()];
        own.name = list["name"].toString();
        own.logo = list["logo"].toString();
        read(list["songs"], own.songs);
    }
    read(record["favoriteLists"], user.favoriteLists);
    read(record["favoriteAlbums"], user.favoriteAlbums);
    read(record["favoriteSongs"], user.favoriteSongs);
    read(record["heardSongs"], user.heardSongs);
    for (const QJsonValue& change : record["favoriteChanges"].toArray())
        user.favoriteChanges.push_back({change.toInt() > 0, std::abs(change.toInt())});
    return user;
}

} // namespace

void Users::load(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return;
    const QJsonObject saved = QJsonDocument::fromJson(file.readAll()).object();
    const QJsonArray users = saved["users"].toArray();
    // Unreadable JSON also ends here, with an empty array. The present accounts then stay, so that
    // guest() still has a first one to return.
    if (users.isEmpty())
        return;
    // Pointers to users obtained earlier become invalid here. The accounts are refilled directly
    // rather than with add(), which would give each another list and more favorites.
    users_.clear();
    for (const QJsonValue& user : users)
        users_.push_back(userOf(user.toObject()));
    nextList = saved["nextList"].toInt();
    // Saved sign-outs join those already known, whereas the accounts are replaced.
    for (const QJsonValue& token : saved["signedOut"].toArray())
        signedOut_.insert(token.toString());
}

bool Users::save(const QString& path) const {
    QJsonArray users, signedOut;
    for (const User& user : users_)
        users.append(json(user));
    for (const QString& token : signedOut_)
        signedOut.append(token);
    QDir().mkpath(QFileInfo(path).path());
    // The data goes to a temporary file that replaces the old one only on commit, so a failed save
    // leaves the previous file in place.
    QSaveFile file(path);
    // Permissions are narrowed before the first byte is written, and the chain stops at the first
    // step that fails.
    return file.open(QFile::WriteOnly) && file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) &&
           file.write(
               QJsonDocument(QJsonObject{{"users", users}, {"signedOut", signedOut}, {"nextList", nextList}})
                   .toJson()) > 0 &&
           file.commit();
}

} // namespace service
