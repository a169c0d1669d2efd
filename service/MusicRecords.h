#pragma once

#include "Catalogue.h"

#include <QJsonArray>
#include <QJsonObject>

#include <string>

namespace service {

struct User;

// A copy of a song in one quality: /audio/<id><ending>
struct Copy {
    const char* quality; // "l" standard, "h" high, "s" lossless
    const char* ending;
    const char* format;
};

// The invented music as the gateway describes it to one user.
struct MusicRecords {
    QString baseUrl;
    const User& user;

    // With each copy, its size and what this user needs for it; addresses only
    // of copies that they may listen to now.
    QJsonObject song(const Song& song) const;
    QJsonArray songs(const std::vector<int>& ids) const; // unknown ones are left out
    QJsonObject album(const Album& album) const;
    QJsonObject artist(const Artist& artist) const;
    QJsonObject list(const EditorsList& list) const;
    QString cover(int id) const;

    // What the user still lacks: 0 nothing, 1 there is no copy, 3 membership, 4 payment.
    int right(const Song& song, const Copy& copy) const;
    // The best copy up to that quality, or only that one. Null: none.
    static const Copy* copy(const Song& song, const QString& quality, bool orLower);
    QString address(const Song& song, const Copy& copy) const;
};

QString text(std::string_view view);

} // namespace service
