#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace tonvale::aac {

struct AdtsHeader {
    int channelConfiguration = 0;
    int objectType = 0;
    int rateIndex = 0;
    size_t frameLength = 0; // bytes, header included
    int blocks = 1;         // raw data blocks in the frame
    bool protectedByCrc = false;

    size_t headerLength() const;
    bool sameStream(const AdtsHeader& other) const {
        return channelConfiguration == other.channelConfiguration && objectType == other.objectType &&
               rateIndex == other.rateIndex;
    }
};

// Finds the frames of an ADTS stream, in spite of damage between and inside them.
class AdtsSync {
public:
    struct Found {
        size_t skipped = 0;               // bytes before the frame, or before what may yet become one
        std::optional<AdtsHeader> header; // the frame itself may still be incomplete
    };

    // `start`: nothing has been heard since the beginning or a seek, so that any
    // header will do. Otherwise a change of parameters is believed when it repeats.
    Found find(std::span<const uint8_t> bytes, bool start);

private:
    AdtsHeader accepted_;
    AdtsHeader rejected_;
};

} // namespace tonvale::aac
