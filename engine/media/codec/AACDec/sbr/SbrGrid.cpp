/*
 * Reads from the bit stream how one channel's frame is cut into envelopes and noise floors, and
 * keeps the borders in QMF slots. readFrameGrid takes the frame class first, since it decides
 * which fields follow, and has readFixedGrid or readVariableGrid fill the envelope borders; the
 * noise borders are then picked from those. A result of false means that a count or border was out
 * of range, and the grid is left partly written.
 */
#include "SbrBitstream.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

constexpr int slotsPerTimeSlot = 2;
constexpr int lastBorder = 38; // three time slots into the next frame

struct RelativeBorders {
    int count = 0;
    std::array<int, 3> distance{}; // in QMF slots

    void read(BitReader& reader) {
        for (int i = 0; i < count; ++i)
            distance[i] = slotsPerTimeSlot * (2 * static_cast<int>(reader.read(2)) + 2);
    }
};

unsigned pointerBits(int envelopes) {
    return static_cast<unsigned>(std::bit_width(unsigned(envelopes)));
}

// The envelope at whose start the second noise floor begins.
int middleBorder(const SbrFrameGrid& grid) {
    const int last = grid.envelopes;
    int middle = last / 2;
    if (grid.frameClass == SbrFrameGrid::VarFix)
        middle = grid.pointer == 0 ? 1 : grid.pointer == 1 ? last - 1 : grid.pointer - 1;
    else if (grid.frameClass != SbrFrameGrid::FixFix)
        middle = grid.pointer <= 1 ? last - 1 : last + 1 - grid.pointer;
    // The pointer can exceed the envelope count: four envelopes give it 3 bits, so a 7 makes 4 + 1
    // - 7 = -2 here, which becomes 0.
    return std::clamp(middle, 0, last);
}

bool readFixedGrid(BitReader& reader, SbrFrameGrid& grid) {
    // Two bits give 1, 2, 4 or 8 envelopes; 8 must be refused before the loop below indexes the
    // borders, which have room for five envelopes.
    grid.envelopes = 1 << reader.read(2);
    if (grid.envelopes > 4)
        return false;
    grid.highResolution.fill(static_cast<uint8_t>(reader.read(1)));
    for (int i = 0; i <= grid.envelopes; ++i)
        grid.borders[i] = static_cast<uint8_t>(i * slotsPerFrame / grid.envelopes);
    // A lone envelope overrides the resolution that the caller passed in.
    if (grid.envelopes == 1)
        grid.amplitudeResolution = 0;
    grid.pointer = 0;
    return true;
}

bool readVariableGrid(BitReader& reader, SbrFrameGrid& grid) {
    const bool variableStart = grid.frameClass != SbrFrameGrid::FixVar;
    const bool variableEnd = grid.frameClass != SbrFrameGrid::VarFix;
    int first = 0, last = slotsPerFrame;
    if (variableStart)
        first += slotsPerTimeSlot * static_cast<int>(reader.read(2));
    if (variableEnd)
        last += slotsPerTimeSlot * static_cast<int>(reader.read(2));
    RelativeBorders forward, backward;
    if (variableStart)
        forward.count = static_cast<int>(reader.read(2));
    if (variableEnd)
        backward.count = static_cast<int>(reader.read(2));
    forward.read(reader);
    backward.read(reader);

    // Three distances on both sides would make seven envelopes. The arrays hold five, so the
    // surplus backward distances are read but not used.
    grid.envelopes = std::min(forward.count + backward.count + 1, maxEnvelopes);
    grid.pointer = static_cast<uint8_t>(reader.read(pointerBits(grid.envelopes)));
    // With a fixed start the flags arrive from the last envelope to the first.
    for (int i = 0; i < grid.envelopes; ++i)
        grid.highResolution[variableStart ? i : grid.envelopes - 1 - i] =
            static_cast<uint8_t>(reader.read(1));

    grid.borders[0] = static_cast<uint8_t>(first);
    grid.borders[grid.envelopes] = static_cast<uint8_t>(last);
    // A border of 38 plus adjustDelay is 40, the end of the matrix; anything later would run past
    // it.
    for (int i = 0, border = first; i < forward.count; ++i) {
        border += forward.distance[i];
        if (border > lastBorder)
            return false;
        grid.borders[i + 1] = static_cast<uint8_t>(border);
    }
    // Counts down from the end: 32 with distances 4 and 8 gives borders 28 and 20. They are not
    // compared with the forward borders, so an envelope may come out empty or negative, which
    // adjustHighBands skips.
    for (int i = 0, border = last; i < grid.envelopes - 1 - forward.count; ++i) {
        border -= backward.distance[i];
        if (border < 0)
            return false;
        grid.borders[grid.envelopes - 1 - i] = static_cast<uint8_t>(border);
    }
    return true;
}

} // namespace

bool readFrameGrid(BitReader& reader, int amplitudeResolution, SbrFrameGrid& grid) {
    grid.amplitudeResolution = static_cast<uint8_t>(amplitudeResolution);
    grid.frameClass = static_cast<SbrFrameGrid::Class>(reader.read(2));
    if (!(grid.frameClass == SbrFrameGrid::FixFix ? readFixedGrid(reader, grid)
                                                  : readVariableGrid(reader, grid)))
        return false;

    grid.noiseFloors = grid.envelopes > 1 ? 2 : 1;
    grid.noiseBorders[0] = grid.borders[0];
    grid.noiseBorders[1] = grid.borders[grid.envelopes > 1 ? middleBorder(grid) : 1];
    if (grid.noiseFloors == 2)
        grid.noiseBorders[2] = grid.borders[grid.envelopes];
    return true;
}

} // namespace tonvale::aac
