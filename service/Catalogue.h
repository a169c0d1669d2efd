#pragma once

#include <span>
#include <string_view>

namespace service {

// The invented music that the service offers.
struct Song {
    int id;
    std::string_view name;
    int albumId;
    int seconds;
};

struct Album {
    int id;
    std::string_view name;
    int artistId;
};

struct Artist {
    int id;
    std::string_view name;
};

std::span<const Song> songs();   // audio: /audio/<id>.mp3
std::span<const Album> albums(); // covers: /img/cover<id>.jpg
std::span<const Artist> artists();

} // namespace service
