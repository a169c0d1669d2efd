#pragma once

#include <cstdint>

// From spectral lines to sound: the hybrid bank of layer III (alias reduction,
// inverse MDCT, overlap) and the polyphase bank that all layers share.
//
// All is 32-bit fixed point, sub-band samples with 24 fraction bits. Lines have two
// more, for the inverse MDCT multiplies its rounding errors by up to 11. Everything is laid out so that
// neighbouring memory holds independent transforms: the hybrid bank works on eight sub-bands at a time, the
// polyphase bank on eight time slots.
namespace tonvale::mp3 {

inline constexpr int bandCount = 32;
inline constexpr int linesPerBand = 18;
inline constexpr int fractionBits = 24;
inline constexpr int lineFractionBits = 26;

// The largest magnitudes handed on. Sound of 4.5 times full scale still comes out as the
// encoder heard it, clipped only at the very end; higher, the transforms would leave 32 bits.
inline constexpr int32_t lineLimit = 8 << lineFractionBits;
inline constexpr int32_t sampleLimit = 8 << fractionBits;

// One granule of one channel; line n of the standard stands at [n % 18][n / 18].
// The column behind the last sub-band lets vectors reach over the edge.
struct alignas(32) Spectrum {
    static constexpr int stride = bandCount + 8;
    int32_t line[linesPerBand][stride] = {};
};

// One frame, before the polyphase bank.
struct alignas(32) SubbandFrame {
    static constexpr int stride = 48; // 36 slots, and whole vectors behind them
    int32_t sample[2][bandCount][stride] = {};
    int slots = 0;
};

// What the inverse MDCT of one channel leaves for the next granule.
struct alignas(32) Overlap {
    int32_t sample[linesPerBand][bandCount] = {};
    int bands = 0; // from this sub-band on there is silence
};

// The transformed slots that the window still reaches back to, and room for a frame.
struct alignas(32) PolyphaseHistory {
    static constexpr int reach = 15;
    static constexpr int stride = 64;
    int32_t slot[2][bandCount][stride] = {};
};

enum BlockType : uint8_t { longBlock, startBlock, shortBlock, stopBlock };

struct GranuleShape {
    BlockType type = longBlock;
    bool mixed = false; // the two lowest sub-bands are an ordinary long block
    int bands = 0;      // from this sub-band on all lines are zero
};

struct FilterBank {
    // Turns a granule into 18 slots of every sub-band, at `slots` and in steps of
    // SubbandFrame::stride. Writes up to six slots more. The lines are used up.
    void (*hybrid)(Spectrum& spectrum, const GranuleShape& shape, Overlap& overlap, int32_t* slots);
    // Writes frame.slots * 32 sample frames of interleaved 16-bit sound; `pcm` may lie anywhere.
    void (*polyphase)(const SubbandFrame& frame, PolyphaseHistory& history, int channels, uint8_t* pcm);
};

extern const FilterBank plainFilterBank;

// The fastest one that this processor can run. All give the same bits.
const FilterBank& filterBank();

} // namespace tonvale::mp3
