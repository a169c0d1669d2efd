#pragma once

#include "AudioDecoder.h"
#include "FilterBank.h"
#include "FrameStream.h"
#include "LayerIII.h"

namespace tonvale::mp3 {

// MPEG audio, layers I to III of MPEG-1, 2 and 2.5, from inputs cut anywhere.
// One frame a call, as 16-bit sound.
class MP3Decoder : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override;
    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override;
    int32_t setParam(uint32_t id, const void* value) override;
    int32_t getParam(uint32_t id, void* value) override;

private:
    bool decode(const Frame& frame);
    void flush();

    FrameStream stream_;
    FrameHeader header_; // of the current frame
    LayerIII layerIII_;
    SubbandFrame subbands_;
    bool pending_ = false; // subbands_ still waits for an output with room
    PolyphaseHistory history_;
};

} // namespace tonvale::mp3
