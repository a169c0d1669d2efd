#pragma once

#include "MusicRecords.h"

namespace service {

class Gateway;

// The favourite songs of whoever asks, and the history that clients catch up by.
void addFavoriteApis(Gateway& gateway, const MusicRecords& records);

} // namespace service
