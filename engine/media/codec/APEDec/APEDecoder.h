#pragma once

#include "AudioDecoder.h"
#include "FrameTable.h"
#include "LibraryCodec.h"
#include "PendingSound.h"

#include <vector>

namespace tonvale::ape {

// Sound comes in chunks of at most 1,024 sample frames, always of 16 bits.
class APEDecoder final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override;
    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override;
    int32_t setParam(uint32_t id, const void* value) override;

private:
    int32_t open(const KWApeHeader& header);
    void startFrame();
    bool decodeChunk();
    void takeSamples(const AVFrame& chunk);
    bool isFrameSound() const;
    void abandonFrame();

    LibraryCodec codec_;
    KWApeHeader header_;
    KWBuffer input_; // a frame that the library does not have yet

    FrameTable table_;
    bool inFrame_ = false;
    uint32_t blocksLeft_ = 0;
    uint32_t storedCrc_ = 0;
    uint32_t crc_ = 0;                // of the sound as it was before compression
    std::vector<uint8_t> compressed_; // where that is not of 16 bits: the sound it was
    PendingSound pending_;
};

} // namespace tonvale::ape
