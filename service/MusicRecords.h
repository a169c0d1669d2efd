#pragma once

#include "Catalogue.h"

#include <QJsonArray>
#include <QJsonObject>

#include <string>

namespace service {

// The invented music as the gateway describes it.
struct MusicRecords {
    QString baseUrl;

    // Names, the address to listen to it, and what each quality may be used for
    // (here everything, by everyone).
    QJsonObject song(const Song& song) const;
    QJsonArray songs(const std::vector<int>& ids) const; // unknown ones are left out
    QJsonObject album(const Album& album) const;
    QJsonObject artist(const Artist& artist) const;
    QJsonObject list(const EditorsList& list) const;
    QString cover(int id) const;
};

QString text(std::string_view view);

} // namespace service
