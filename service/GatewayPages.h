#pragma once

#include "MusicRecords.h"

namespace service {

class Gateway;

// The APIs that only the hosted pages use: what the editors offer, and search.
void addPageApis(Gateway& gateway, const MusicRecords& records);

} // namespace service
