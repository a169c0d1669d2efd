#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace tonvale::aac {

struct SbrDecoderState;

// The channel element that an SBR payload belongs to. SBR channels are numbered
// through the frame in the order in which their elements arrive.
struct SbrElement {
    bool pair = false;      // channel pair element, else single channel element
    int firstChannel = 0;   // SBR channel index of the element's first channel, 0..7
    int streamChannels = 2; // configured channel count, 1..8
    int coreRate = 0;       // Hz, before doubling
};

// One channel's way through the synthesis: 1,024 core samples in, on the 16-bit
// scale but unrounded; 2,048 16-bit samples out, `stride` apart.
struct SbrChannel {
    const float* core = nullptr; // null: the channel is not selected, nothing is written
    int16_t* output = nullptr;
    int stride = 1;
};

// Spectral band replication with parametric stereo, one object per AAC decoder.
//
// For each fill element with SBR data: first readPayload, then decode
// for the same element. When SBR is switched off, call neither. Methods return 0
// or a result code of the AAC decoder; after any failure the object stays usable.
class SbrDecoder {
public:
    SbrDecoder();
    ~SbrDecoder();

    // The fill element's payload from its 4-bit extension type (13 or 14) on.
    [[nodiscard]] int32_t readPayload(const SbrElement& element, std::span<const uint8_t> payload);

    // `channels` has one entry for a single channel element, two for a pair. While
    // parametricStereo() holds, a single channel element writes two channels: the
    // right one lies one sample behind `output`, so `stride` must be at least 2.
    [[nodiscard]] int32_t decode(const SbrElement& element, std::span<const SbrChannel> channels);

    // Known after readPayload.
    bool parametricStereo() const;

    // Takes effect with the next payload.
    void setParametricStereoOff(bool off);

    // After a seek: plain up-sampling until a frame comes that tells its levels by itself.
    // Headers stay, for some streams have only one.
    void flush();

private:
    void reset();

    std::unique_ptr<SbrDecoderState> state_;
};

} // namespace tonvale::aac
