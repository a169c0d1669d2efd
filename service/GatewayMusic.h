#pragma once

#include <string>

namespace service {

class Gateway;

// The APIs of the invented music: songs, albums, charts, and the song lists and
// favourites of whoever asks, which last as long as the service.
void addMusicApis(Gateway& gateway, const std::string& baseUrl);

} // namespace service
