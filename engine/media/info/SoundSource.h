#pragma once

#include "DataReader.h"
#include "MediaSource.h"

namespace tonvale {

// What the sources that read their format by themselves have in common: one
// file or stream, and only sound in it.
class SoundSource : public MediaSource {
public:
    const AudioStream& audio() const final { return audio_; }
    const VideoStream* video() const final { return nullptr; }
    int64_t size() const final { return reader_->size(); }
    int32_t httpStatus() const final { return reader_->httpStatus(); }

protected:
    explicit SoundSource(std::unique_ptr<DataReader> reader) : reader_(std::move(reader)) {}

    std::unique_ptr<DataReader> reader_;
    AudioStream audio_;
};

} // namespace tonvale
