#pragma once

#include "Storage/Database/UlvoDB.h"

// The tables of the music database.
namespace MusicSchema {

constexpr int version = 8;

// Creates the tables that are missing, and rebuilds with all their rows those that
// lack a column or a key, as earlier versions left them. Does nothing to tables
// that are as they should be.
void complete(UlvoDBSteps& steps);

} // namespace MusicSchema
