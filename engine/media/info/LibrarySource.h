#pragma once

#include "AvioInput.h"
#include "ContainerFormat.h"
#include "MediaSource.h"
#include "Mp3Tag.h"
#include "VideoTrack.h"

#include <functional>

struct AVDictionary;
struct AVFormatContext;
struct AVPacket;
struct AVStream;

namespace tonvale {

// Every container that libavformat takes apart into what our decoders expect.
class LibrarySource : public MediaSource {
public:
    // Opens what a playlist names; null refuses it.
    using OpenNested = std::function<std::unique_ptr<DataReader>(const std::string& address)>;

    [[nodiscard]] static Opened open(std::unique_ptr<DataReader> reader, const ContainerFormat& format,
                                     const std::string& address, OpenNested openNested, std::stop_token stop);
    ~LibrarySource() override;

    const AudioStream& audio() const override { return audio_; }
    const VideoStream* video() const override { return video_ ? &video_->description() : nullptr; }
    int64_t size() const override { return input_.reader().size(); }
    int64_t firstFrameOffset() const override { return firstFrameOffset_; }
    int32_t read(MediaFrame& frame) override;
    int32_t httpStatus() const override { return input_.reader().httpStatus(); }
    int32_t seek(int64_t timeMs) override;

private:
    LibrarySource(std::unique_ptr<DataReader> reader, const ContainerFormat& format, OpenNested openNested,
                  std::stop_token stop);
    int32_t openContainer(const AVInputFormat* format, const std::string& address);
    int openNestedInput(AVIOContext** context, const char* address, AVDictionary* options);
    void describeLength();
    uint32_t encoderDelay() const;
    int64_t lengthWithoutPadding(int64_t edited) const;
    int64_t limitLength(int64_t frames);
    bool canCountFrames() const;
    int64_t countFrames();
    int32_t nextPacket();
    int64_t firstSampleOf(const AVPacket& packet) const;
    int32_t seekToSample(int64_t sample);
    void noteRate();
    void placeByOffset();

    std::stop_token stop_;
    OpenNested openNested_;
    AvioInput input_;
    AVFormatContext* context_ = nullptr;
    AVPacket* packet_ = nullptr;
    AVStream* stream_ = nullptr;
    bool packetWaits_ = false; // packet_ holds the next frame
    int64_t firstTimestamp_ = 0;
    int64_t timeOrigin_ = 0;  // where the timestamps now count from: first sample 0
    int64_t frameLength_ = 0; // of the first frame, in sample frames
    int64_t firstFrameOffset_ = 0;
    AudioStream audio_;
    std::unique_ptr<VideoTrack> video_;
    bool nestedFailed_ = false; // a part that a playlist names could not be read
    // MP3 only
    Mp3Tag::Rate rateKind_ = Mp3Tag::Rate::unknown;
    int frameRate_ = -1; // of the last frame, as its header numbers it
    int framesOfOneRate_ = 0;
};

} // namespace tonvale
