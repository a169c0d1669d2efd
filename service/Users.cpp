/*
 * Holds the accounts and issues the tokens that name them. The constructor puts the guest first
 * and then adds some ready-made accounts. signIn() stores nothing: byToken() computes the seal
 * again to check a token, so only signed-out tokens have to be remembered.
 */
#include "Users.h"

#include <QCryptographicHash>
#include <QMessageAuthenticationCode>
#include <QRandomGenerator>

namespace service {
namespace {

QString md5(const QByteArray& text) {
    return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex());
}

// The fixed key makes the same text give the same seal after a restart; 24 hex digits are kept.
QString seal(const QString& text) {
    return QString::fromLatin1(
        QMessageAuthenticationCode::hash(text.toUtf8(), "development tokens", QCryptographicHash::Sha256)
            .toHex()
            .first(24));
}

template <class Found>
User* first(std::deque<User>& users, Found found) {
    const auto user = std::ranges::find_if(users, found);
    return user == users.end() ? nullptr : &*user;
}

} // namespace

// Choosing a favorite again moves it to the front but records no change, as was and favorite are
// then equal.
void User::setFavorite(int songId, bool favorite) {
    const bool was = std::erase(favoriteSongs, songId) > 0;
    if (favorite)
        favoriteSongs.insert(favoriteSongs.begin(), songId);
    if (was != favorite)
        favoriteChanges.push_back({favorite, songId});
}

Users::Users() {
    users_.push_back({.name = "访客"});
    guest().lists[501] = {"我的歌单", {}, {1001, 1006, 1010, 1021}};
    guest().setFavorite(1005, true);
    guest().setFavorite(1017, true);
    const QString password = md5("pelora");
    const User scripted[] = {
        {.account = "13800000000", .name = "渡口的猫", .level = 1},
        {.account = "13800000010", .name = "试听员小满", .vipGrade = 10, .level = 2},
        {.account = "13800000030", .name = "Ada Winterbourne", .vipGrade = 30, .level = 5, .visits = 66},
        {.account = "13800000040", .name = "两头跑的阿岚", .vipGrade = 40, .level = 3, .visits = 2},
        {.account = "13800000099", .name = "还没实名", .verified = false}};
    for (User user : scripted) {
        user.password = password;
        add(std::move(user));
    }
}

// The guest's account is empty, so an empty one must not be searched for.
User* Users::byAccount(const QString& account) {
    return account.isEmpty() ? nullptr
                             : first(users_, [&](const User& user) { return user.account == account; });
}

User* Users::byId(int id) {
    return first(users_, [&](const User& user) { return user.id == id; });
}

User* Users::byToken(const QString& token) {
    // A token reads account.random.seal. The first two parts are sealed again and the whole
    // compared, so extra parts fail too.
    const QString sealed = token.section('.', 0, 1), account = token.section('.', 0, 0);
    if (account.isEmpty() || token != sealed + '.' + seal(sealed) || signedOut_.contains(token))
        return nullptr;
    User* const user = byAccount(account);
    // A valid token for an unknown account creates it, without a password.
    return user ? user : &add({.account = account});
}

// For 13800000010 the last eight digits make the identifier 100010, and the last four complete a
// missing name. The name must be set before the list that carries it.
User& Users::add(User user) {
    if (user.name.isEmpty())
        user.name = "听众" + user.account.right(4);
    // From the account, to be the same after another start.
    user.id = 100000 + int(user.account.right(8).toLongLong() % 100'000'000);
    user.lists[nextList++] = {user.name + "的歌单", {}, {1002, 1009, 1014, 1021}};
    user.setFavorite(1009, true);
    user.setFavorite(1022, true);
    // Appending to a deque leaves references to the other users valid.
    return users_.emplace_back(std::move(user));
}

QString Users::signIn(const User& user) {
    // The random part gives separate sign-ins different tokens, so signing out one leaves the
    // others valid.
    const QString sealed = user.account + '.' + QString::number(QRandomGenerator::global()->generate(), 16);
    return sealed + '.' + seal(sealed);
}

} // namespace service
