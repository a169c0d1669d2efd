#pragma once

#include "../BitReader.h"
#include "SbrRecords.h"

#include <span>

namespace tonvale::aac {

inline constexpr int psBands = 20;

// The stereo image that a stream describes, frame by frame.
class PsParameters {
public:
    // One ps_data block. False when it has no header or a reserved mode.
    bool read(BitReader& reader);

    struct Envelope {
        int end; // QMF slot, 32 at most
        std::array<int8_t, psBands> iid, icc;
    };

    // The frame's envelopes: what the blocks since the last call said, else the
    // last image again. The view holds until the next call.
    std::span<const Envelope> takeEnvelopes();

    bool fineIid() const { return iid_.mode >= 3; }
    // Whether the image is mixed by procedure B of ISO/IEC 14496-3.
    bool mixingB() const { return icc_.mode >= 3; }

private:
    static constexpr int maxValues = 34;
    static constexpr int maxSent = 4;
    using Values = std::array<int8_t, maxValues>;

    // Inter-channel intensity difference or coherence.
    struct Parameter {
        bool enabled = false;
        int mode = 0; // 0 to 5
        std::array<bool, maxSent> timeDelta{};
        std::array<Values, maxSent> values{};
        Values previous{};

        int count() const;
        void readHeader(BitReader& reader);
        void addDeltas(int envelope, int lowest, int highest);
        std::array<int8_t, psBands> bands(const Values& source) const;
    };

    Parameter iid_, icc_;
    bool extension_ = false;
    bool variable_ = false;
    bool arrived_ = false;
    int sent_ = 0;
    std::array<int, maxSent> ends_{};
    std::array<Envelope, maxSent + 1> envelopes_{};
};

} // namespace tonvale::aac
