#pragma once

#include "AudioDecoder.h"
#include "PendingSound.h"

#include <FLAC/stream_decoder.h>

#include <memory>
#include <vector>

namespace tonvale::flac {

class FLACDecoder final : public AudioDecoder {
public:
    FLACDecoder();

    int32_t setInputData(const KWBuffer& input) override;
    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override;
    int32_t setParam(uint32_t id, const void* value) override;

private:
    // What libFLAC calls; `self` is the decoder.
    static FLAC__StreamDecoderReadStatus readInput(const FLAC__StreamDecoder*, FLAC__byte* buffer,
                                                   size_t* count, void* self);
    static FLAC__StreamDecoderWriteStatus takeFrame(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                                    const FLAC__int32* const* samples, void* self);

    bool decodeFrame();
    void flush();

    struct Release {
        void operator()(FLAC__StreamDecoder* decoder) const { FLAC__stream_decoder_delete(decoder); }
    };
    std::unique_ptr<FLAC__StreamDecoder, Release> library_;
    KWBuffer input_;          // what the library has not read yet
    bool inputWaits_ = false; // it may still hold frames, read or not
    bool frameFound_ = false; // in this input
    bool outOfMemory_ = false;
    int failures_ = 0; // inputs in a row without a frame
    PendingSound pending_;
};

} // namespace tonvale::flac
