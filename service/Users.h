#pragma once

#include <QString>

#include <deque>
#include <map>
#include <set>
#include <vector>

namespace service {

struct SongList {
    QString name;
    QString logo;
    std::vector<int> songs;
};

// Somebody who has an account here, and what they keep in it.
struct User {
    int id = 0;           // 0: whoever isn't signed in, who may try everything too
    QString account = {}; // a mobile number
    QString name = {};
    QString password = {}; // its MD5, as clients send it
    int vipGrade = 0;      // 10 trial, 30 super, 40 cross-service
    int level = 0;
    int visits = 0;       // bits: 1 musician, 5 official, 6 talent, 7 star
    bool verified = true; // a mobile number is bound

    std::map<int, SongList> lists = {}; // own ones
    std::set<int> favoriteLists = {601};
    std::set<int> favoriteAlbums = {};
    std::vector<int> favoriteSongs = {}; // the newest first
    std::vector<int> heardSongs = {};    // likewise
    struct FavoriteChange {
        bool added;
        int songId;
    };
    std::vector<FavoriteChange> favoriteChanges = {}; // oldest first; clients follow them by number

    void setFavorite(int songId, bool favorite);
};

// Every account, by number and by the token that a sign-in gives.
class Users {
public:
    Users();

    User& guest() { return users_.front(); }
    User* byAccount(const QString& account);
    User* byId(int id);
    // Null: no such token, or signed out since.
    User* byToken(const QString& token);

    User& add(User user); // gives it an identifier and a first list
    // The token names the account, sealed: whoever has one stays signed in when
    // the service starts anew, and even an account made since the last start is back.
    QString signIn(const User& user);
    void signOut(const QString& token) { signedOut_.insert(token); }

    // Everything that is known here, in a file that its owner alone may read.
    void load(const QString& path); // without such a file nothing changes
    bool save(const QString& path) const;

    int nextList = 1000; // identifier

private:
    std::deque<User> users_;
    std::set<QString> signedOut_;
};

} // namespace service
