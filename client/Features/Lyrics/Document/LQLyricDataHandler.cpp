/*
 * Works out how far a row has got at a playback time, by the clock or by the characters of its
 * timed regions. Rows timed by the line leave tint at 1; rows timed by the word get one value for
 * both.
 */
#include "LQLyricDataHandler.h"

#include <algorithm>

namespace {

double percentOfTime(const Sentence& sentence, double elapsed) {
    return sentence.duration > 0 ? std::clamp(elapsed / double(sentence.duration), 0.0, 1.0) : 0;
}

double percentOfWords(const Sentence& sentence, double elapsed) {
    double sung = 0;
    double total = 0;
    bool isPast = true; // until the region that is being sung
    for (const TrcTimeRegion& region : sentence.regions) {
        const auto count = double(region.charsCount);
        const auto duration = double(region.duration);
        total += count;
        if (!isPast)
            continue;
        // At the very start the first piece counts as sung.
        isPast = elapsed > duration;
        // Three characters for 300 ms and two for 200, at 400 ms: the first three are sung, then 2
        // * 100 / 200 = 1 more, so 4 of 5 or 0.8. A region without duration counts in full, which
        // also avoids dividing by zero.
        sung += isPast || elapsed <= 0 || duration <= 0 ? count : count * elapsed / duration;
        elapsed -= duration;
    }
    return total > 0 ? std::clamp(sung / total, 0.0, 1.0) : 0;
}

} // namespace

LyricPercent LQLyricDataHandler::percentForSentence(const Sentence* sentence, double playbackTime) {
    if (!sentence)
        return {};
    const double elapsed = std::trunc(playbackTime - double(sentence->timeStamp));
    if (!sentence->isWordTimed)
        return {.play = percentOfTime(*sentence, elapsed)};
    const double percent = sentence->regions.isEmpty() || sentence->duration <= 0
                               ? percentOfTime(*sentence, elapsed)
                               : percentOfWords(*sentence, elapsed);
    return {percent, percent};
}
