#pragma once

#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

namespace service {

// Who may listen to a song.
enum class Terms { Free, Members, Buyers, Nobody };

// The invented music that the service offers.
struct Song {
    int id;
    std::string_view name;
    int albumId;
    int seconds;
    Terms terms = Terms::Free;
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

// A song list that the service's editors made.
struct EditorsList {
    int id;
    std::string_view name;
    std::string_view description;
    std::vector<int> songs;
};

struct Chart {
    int id;
    std::string_view name;
    std::vector<int> songs;
};

std::span<const Song> songs();   // audio: see MusicRecords
std::span<const Album> albums(); // covers: /img/cover<id>.jpg
std::span<const Artist> artists();
const std::vector<EditorsList>& editorsLists();
const std::vector<Chart>& charts();

// Null for an unknown identifier.
template <class Items>
auto find(const Items& items, int id) {
    const auto found = std::ranges::find(items, id, [](const auto& item) { return item.id; });
    return found == std::ranges::end(items) ? nullptr : &*found;
}

} // namespace service
