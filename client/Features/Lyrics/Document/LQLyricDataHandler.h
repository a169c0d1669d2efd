#pragma once

#include "Sentence.h"

// How far a row is at a time of the song, 0 to 1.
struct LyricPercent {
    double play = 1; // of its time
    double tint = 1; // of its words
};

namespace LQLyricDataHandler {

// Null: no row, all of nothing is sung.
LyricPercent percentForSentence(const Sentence* sentence, double playbackTime);

} // namespace LQLyricDataHandler
