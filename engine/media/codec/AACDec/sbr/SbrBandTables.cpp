/*
 * Turns an SBR header and an output rate into the band tables of one element. makeBandTables looks
 * up the first and last QMF band and lays the master edges between them; the high resolution edges
 * are cut from the master, the low ones from the high, the noise ones from the low. The patches
 * follow, which need the master edges and the replicated range, and last the limiter bands, which
 * need the low edges and the patches. Nothing is kept between calls, and a header that breaks a
 * limit gives an empty optional.
 */
#include "SbrBandTables.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace tonvale::aac {
namespace {

// Start and stop bands of the standard by output rate, 96,000 to 16,000 Hz.
constexpr uint8_t startBands[9][16] = {{5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 23, 27, 31},
                                       {5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 23, 27, 31},
                                       {6, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19, 21, 23, 26, 30},
                                       {7, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20, 22, 24, 27, 31},
                                       {8, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 21, 23, 25, 28, 32},
                                       {10, 12, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 25, 27, 29, 32},
                                       {11, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 25, 27, 29, 32},
                                       {12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 26, 28, 30},
                                       {16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31}};
// Columns for stop values 0 to 13. The values 14 and 15 are multiples of the start band, and
// makeBandTables must sort them out before it indexes this table.
constexpr uint8_t stopBands[9][14] = {{13, 15, 17, 19, 21, 24, 27, 31, 35, 39, 44, 50, 57, 64},
                                      {15, 17, 19, 21, 23, 26, 29, 33, 37, 41, 46, 51, 57, 64},
                                      {20, 22, 24, 26, 28, 31, 34, 37, 41, 45, 49, 54, 59, 64},
                                      {21, 23, 25, 27, 29, 32, 35, 38, 41, 45, 49, 54, 59, 64},
                                      {23, 25, 27, 29, 31, 34, 37, 40, 43, 47, 51, 55, 59, 64},
                                      {32, 34, 36, 38, 40, 42, 44, 46, 49, 52, 55, 58, 61, 64},
                                      {32, 34, 36, 38, 40, 42, 44, 46, 49, 52, 55, 58, 61, 64},
                                      {35, 36, 38, 40, 42, 44, 46, 48, 50, 52, 55, 58, 61, 64},
                                      {48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 60, 62, 64}};
// Patches aim at 16 kHz: 2.048 MHz divided by the output rate.
constexpr uint8_t goalBands[9] = {21, 23, 32, 43, 46, 64, 85, 93, 128};

// Ends the patch search when its turns stop making progress below the top of the range.
constexpr int maxTurns = 64;

int nearest(double value) {
    return static_cast<int>(std::floor(value + 0.5));
}

double octaves(int from, int to) {
    return std::log2(static_cast<double>(to) / from);
}

// Widths of `count` bands between two edges, each wider than the last by the same ratio.
std::vector<int> growingWidths(int from, int to, int count) {
    if (count == 0)
        return {};
    std::vector<int> edges(count + 1);
    for (int i = 0; i <= count; ++i)
        edges[i] = nearest(from * std::exp2(octaves(from, to) * i / count));
    // adjacent_difference leaves the first edge in front of the widths, hence the erase: 10, 12,
    // 14, 17, 20 becomes 10, 2, 2, 3, 3 and then 2, 2, 3, 3.
    std::adjacent_difference(edges.begin(), edges.end(), edges.begin());
    edges.erase(edges.begin());
    // Rounding the edges can put a narrow band after a wider one; sorting restores the growth and
    // leaves the sum as it was.
    std::ranges::sort(edges);
    return edges;
}

// Bands of one width, an even number of them, with the remainder spread one by one. For 11 bands
// without alterScale, ten widths of 1 leave 1 missing and the last becomes 2. With alterScale, six
// widths of 2 are 1 too many and the first becomes 1.
std::vector<int> linearWidths(int from, int to, bool alterScale) {
    const int step = alterScale ? 2 : 1;
    const int count = alterScale ? 2 * ((to - from + 2) >> 2) : 2 * ((to - from) >> 1);
    std::vector<int> widths(std::max(count, 0), step);
    int missing = to - from - static_cast<int>(widths.size()) * step;
    for (size_t i = 0; i < widths.size() && missing < 0; ++i, ++missing)
        --widths[i];
    for (size_t i = widths.size(); i > 0 && missing > 0; --i, --missing)
        ++widths[i - 1];
    return widths;
}

// Bands that widen with frequency, 12, 10 or 8 to the octave for scales 1 to 3. A range well over
// an octave is split one octave up, so that the upper part can have coarser bands: 10 to 32 is
// split at 20.
std::optional<std::vector<int>> logarithmicWidths(int from, int to, const SbrHeaderParams::Bands& header) {
    const int halfBandsPerOctave = 7 - header.frequencyScale;
    const bool twoRegions = to > 2.2449 * from;
    const int middle = twoRegions ? 2 * from : to;

    // Rounding half the number and doubling it keeps the count even. It turns negative when the
    // stop band lies far enough below the start band.
    const int count = 2 * nearest(halfBandsPerOctave * octaves(from, middle));
    if (count < 0)
        return {};
    std::vector<int> widths = growingWidths(from, middle, count);
    if (!twoRegions)
        return widths;

    // From 20 to 32 at scale 1, 6 * 0.678 gives 8 bands; divided by 1.3 it gives 6.
    const double warp = header.alterScale ? 1.3 : 1.0;
    const int upperCount = 2 * nearest(halfBandsPerOctave * octaves(middle, to) / warp);
    std::vector<int> upper = growingWidths(middle, to, std::max(upperCount, 0));
    // Widths must not shrink where the regions meet. The narrowest upper band takes from the
    // widest, at most half their difference, so the region's sum stays: 2 and 6 after a lower 3
    // become 3 and 5.
    if (!upper.empty() && !widths.empty() && upper.front() < widths.back()) {
        const int change = std::min(widths.back() - upper.front(), (upper.back() - upper.front()) / 2);
        upper.front() += change;
        upper.back() -= change;
        std::ranges::sort(upper);
    }
    widths.insert(widths.end(), upper.begin(), upper.end());
    return widths;
}

// Without any widths the result is the single edge `from`, which buildPatches must accept.
std::optional<std::vector<int>> masterEdges(int from, int to, const SbrHeaderParams::Bands& header) {
    std::vector<int> edges{from};
    const auto widths = header.frequencyScale == 0 ? linearWidths(from, to, header.alterScale)
                                                   : logarithmicWidths(from, to, header);
    // More bands than this would overrun the maxSbrBands + 1 edges of the high table.
    if (!widths || widths->size() > maxSbrBands)
        return {};
    for (const int width : *widths)
        edges.push_back(edges.back() + width);
    return edges;
}

// How the range above the core is filled with copies from below it.
bool buildPatches(SbrBandTables& tables, const std::vector<int>& master, int rateIndex) {
    const int last = static_cast<int>(master.size()) - 1;
    if (last == 0)
        return true;
    const int core = tables.coreEnd;
    const int goal = goalBands[rateIndex];
    int from = last;
    // The first patches stop near the goal; once an edge less than 3 bands short of it is reached,
    // the search runs on to the last edge.
    if (goal < tables.end())
        from = static_cast<int>(std::ranges::lower_bound(master, goal) - master.begin());

    int sourceEnd = core; // top of what may be copied next
    int filled = tables.start;
    std::vector<SbrBandTables::Patch> patches;
    for (int turn = 0;; ++turn) {
        if (turn == maxTurns)
            return false;
        int top = 0, odd = 0;
        // Finds the highest edge that one copy can reach. Subtracting `odd` keeps the distance
        // from source to target even, and the limit keeps the source above band 0. With core and
        // start at 10 and edges at each band, 19 fails and 18 fits: bands 2 to 9 are copied to 10
        // to 17.
        for (int i = from; i >= 0; --i) {
            top = master[i];
            odd = (top + core) & 1;
            if (top <= core - 1 + sourceEnd - odd)
                break;
        }
        const int width = std::max(top - filled, 0);
        if (width > 0) {
            patches.push_back({static_cast<uint8_t>(width), static_cast<uint8_t>(core - odd - width)});
            filled = sourceEnd = top;
        } else {
            // Needed when the crossover lies above the core's end. With core 10 and start 20, the
            // first turn reaches no edge beyond 20; with 20 as the source end the next one may go
            // up to 28.
            sourceEnd = tables.start;
        }
        if (top == tables.end())
            break;
        if (master[from] - top < 3)
            from = last;
    }
    // A last patch of one or two bands is dropped, so the patches may end below the top of the
    // range.
    if (patches.size() > 1 && patches.back().width < 3)
        patches.pop_back();
    if (patches.size() > tables.patch.size())
        return false;
    tables.patches = static_cast<int>(patches.size());
    std::ranges::copy(patches, tables.patch.begin());
    return true;
}

// Merges low edges and patch borders that lie closer than about half a limiter band. At 2 bands
// per octave, 20 and 23 are 0.40 apart and merge, while 20 and 24 are 0.53 apart and stay. Zero
// limiter bands means one band over the whole range.
void buildLimiter(SbrBandTables& tables, int limiterBands) {
    const auto low = tables.edges(false);
    std::vector<int> edges{low.front(), low.back()};
    if (limiterBands > 0) {
        std::vector<int> borders{tables.start};
        for (int i = 0; i + 1 < tables.patches; ++i)
            borders.push_back(borders.back() + tables.patch[i].width);
        edges.assign(low.begin(), low.end());
        edges.insert(edges.end(), borders.begin() + 1, borders.end());
        std::ranges::sort(edges);
        borders.push_back(low.back());

        const double bandsPerOctave = limiterBands == 1 ? 1.2 : limiterBands;
        const auto isBorder = [&](int edge) { return std::ranges::count(borders, edge) > 0; };
        // `k` stays put after an erase, so the next pair is compared at once. Of a close pair the
        // edge that is no border goes; two different borders both stay.
        for (size_t k = 1; k < edges.size();) {
            const int below = edges[k - 1], above = edges[k];
            if (octaves(below, above) * bandsPerOctave >= 0.49)
                ++k;
            else if (above == below || !isBorder(above))
                edges.erase(edges.begin() + static_cast<int>(k));
            else if (!isBorder(below))
                edges.erase(edges.begin() + static_cast<int>(k) - 1);
            else
                ++k;
        }
    }
    tables.limiterBands = static_cast<int>(edges.size()) - 1;
    std::ranges::copy(edges, tables.limiter.begin());
}

} // namespace

// Exact matches only. The first nine entries are in the row order of the tables above.
int sampleRateIndex(int rate) {
    constexpr int rates[] = {96000, 88200, 64000, 48000, 44100, 32000,
                             24000, 22050, 16000, 12000, 11025, 8000};
    const auto found = std::ranges::find(rates, rate);
    return found == std::end(rates) ? -1 : static_cast<int>(found - rates);
}

std::optional<SbrBandTables> makeBandTables(const SbrHeaderParams& header, int rateIndex) {
    const auto& bands = header.bands;
    SbrBandTables tables;
    const int first = tables.coreEnd = startBands[rateIndex][bands.startFrequency];
    const int last = std::min(bands.stopFrequency == 15   ? 3 * first
                              : bands.stopFrequency == 14 ? 2 * first
                                                          : stopBands[rateIndex][bands.stopFrequency],
                              qmfBands);

    const auto master = masterEdges(first, last, bands);
    if (!master || bands.crossoverBand >= master->size())
        return {};
    tables.highBands = static_cast<int>(master->size()) - 1 - bands.crossoverBand;
    std::copy(master->begin() + bands.crossoverBand, master->end(), tables.high.begin());
    tables.start = tables.high[0];
    tables.width = tables.high[tables.highBands] - tables.start;
    if (tables.width < 0 || tables.width >= maxSbrBands)
        return {};

    tables.lowBands = (tables.highBands + 1) / 2;
    tables.low[0] = tables.high[0];
    // With an odd number of high bands the lowest one stands alone and the others go in pairs:
    // five bands give the edges high[0], high[1], high[3] and high[5].
    for (int k = 1; k <= tables.lowBands; ++k)
        tables.low[k] = tables.high[2 * k - tables.highBands % 2];

    tables.noiseBands = std::clamp(nearest(bands.noiseBands * octaves(tables.start, last)), 1, maxNoiseBands);
    tables.noise[0] = tables.low[0];
    // Shares the low bands out as evenly as whole numbers allow, and the last step takes what is
    // left: 7 low bands in 3 noise bands give 2, 2 and 3.
    for (int k = 1, i = 0; k <= tables.noiseBands; ++k) {
        i += (tables.lowBands - i) / (tables.noiseBands + 1 - k);
        tables.noise[k] = tables.low[i];
    }

    if (!buildPatches(tables, *master, rateIndex))
        return {};
    buildLimiter(tables, header.limiterBands);
    return tables;
}

} // namespace tonvale::aac
