#pragma once

#include "MusicRecords.h"

namespace service {

class Gateway;

// The APIs of the client's search field: hot words, and tips for a typed text.
void addSearchApis(Gateway& gateway, const MusicRecords& records);

} // namespace service
