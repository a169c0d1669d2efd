#pragma once

#include <array>
#include <cstdint>

namespace tonvale::aac {

// A QMF slot is 32 core samples long; the signalled time slots are two of them.
inline constexpr int slotsPerFrame = 32;
inline constexpr int overlapSlots = 8;
inline constexpr int matrixSlots = overlapSlots + slotsPerFrame;
inline constexpr int qmfBands = 64;
inline constexpr int coreBands = 32;
// SBR signals run this many slots behind the analysis.
inline constexpr int adjustDelay = 2;

inline constexpr int maxSbrBands = 48;
inline constexpr int maxEnvelopes = 5;
inline constexpr int maxNoiseFloors = 2;
inline constexpr int maxNoiseBands = 5;

// sbr_header of ISO/IEC 14496-3. The first six values decide the band tables.
struct SbrHeaderParams {
    struct Bands {
        uint8_t startFrequency = 0;
        uint8_t stopFrequency = 0;
        uint8_t frequencyScale = 2;
        uint8_t alterScale = 1;
        uint8_t crossoverBand = 0;
        uint8_t noiseBands = 2;

        bool operator==(const Bands&) const = default;
    } bands;
    uint8_t amplitudeResolution = 0; // 0: 1.5 dB, 1: 3.0 dB
    uint8_t limiterBands = 2;
    uint8_t limiterGains = 2;
    bool interpolation = true;
    uint8_t smoothingMode = 1;
};

// How one frame of one channel is cut in time. Borders are in QMF slots.
struct SbrFrameGrid {
    enum Class : uint8_t { FixFix, FixVar, VarFix, VarVar };
    Class frameClass = FixFix;
    uint8_t amplitudeResolution = 0;
    uint8_t pointer = 0;
    int envelopes = 0;
    std::array<uint8_t, maxEnvelopes + 1> borders{};
    std::array<uint8_t, maxEnvelopes> highResolution{};
    int noiseFloors = 0;
    std::array<uint8_t, maxNoiseFloors + 1> noiseBorders{};

    // The envelope that starts with a transient; -1 for none, `envelopes` for
    // one at the very end, which then is the next frame's first.
    int transientEnvelope() const {
        if ((frameClass == FixVar || frameClass == VarVar) && pointer > 0)
            return envelopes + 1 - pointer;
        return frameClass == VarFix && pointer > 1 ? pointer - 1 : -1;
    }
};

using EnvelopeValues = std::array<int8_t, maxSbrBands>;
using NoiseValues = std::array<int8_t, maxNoiseBands>;

struct SbrChannelData {
    bool reset = true; // new band tables: histories start afresh
    // After a seek, until values come that don't build on those before.
    bool missesEnvelope = false, missesNoise = false;

    std::array<bool, maxEnvelopes> envelopeTimeDelta{};
    std::array<bool, maxNoiseFloors> noiseTimeDelta{};
    std::array<EnvelopeValues, maxEnvelopes> envelopes{};
    std::array<NoiseValues, maxNoiseFloors> noiseFloors{};
    EnvelopeValues previousEnvelope{};
    bool previousHighResolution = false;
    NoiseValues previousNoise{};

    std::array<uint8_t, maxNoiseBands> filterModes{}, previousFilterModes{};
    std::array<float, maxNoiseBands> chirp{};

    std::array<bool, maxSbrBands> sinusoids{};          // per high-resolution band
    std::array<bool, qmfBands> previousSinusoidBands{}; // per QMF band
    bool startsWithTransient = false;                   // carried over from the previous frame's end

    unsigned noisePosition = 0;
    unsigned sinusoidPhase = 0;
    // The last four slots' levels per band, newest first.
    std::array<std::array<float, 4>, maxSbrBands> gainHistory{}, noiseHistory{};
};

// Dequantised levels of one channel: energies relative to the 16-bit scale, and
// the noise's share relative to the rest.
struct SbrLevels {
    std::array<std::array<float, maxSbrBands>, maxEnvelopes> energy;
    std::array<std::array<float, maxNoiseBands>, maxNoiseFloors> noise;
};

// Subband samples of one channel, a row per band, so that loops run along time.
// The four slots before the first stay zero; the four behind the last take what
// loops over four slots at a time write too much.
struct QmfMatrix {
    static constexpr int lead = 4;
    static constexpr int rowLength = lead + matrixSlots + 4;
    alignas(16) float reData[qmfBands][rowLength]{};
    alignas(16) float imData[qmfBands][rowLength]{};

    float* re(int band) { return reData[band] + lead; }
    float* im(int band) { return imData[band] + lead; }
    const float* re(int band) const { return reData[band] + lead; }
    const float* im(int band) const { return imData[band] + lead; }
};

} // namespace tonvale::aac
