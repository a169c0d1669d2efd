#pragma once

#include "MediaSource.h"

#include <deque>

struct AVBSFContext;
struct AVFormatContext;
struct AVPacket;

namespace tonvale {

// The H.264 pictures of a container, in the form their decoder takes (start
// codes in place of lengths). They are kept here until the sound is read that
// stood behind them in the file.
class VideoTrack {
public:
    // Null when the container has none.
    [[nodiscard]] static std::unique_ptr<VideoTrack> open(AVFormatContext& container);
    ~VideoTrack();
    VideoTrack(const VideoTrack&) = delete;

    const VideoStream& description() const { return description_; }
    int streamIndex() const { return streamIndex_; }
    void add(AVPacket& packet);   // takes its contents
    bool take(MediaFrame& frame); // false: none waits
    void clear() { waiting_.clear(); }
    // The time in the file, in milliseconds, that counts as 0.
    void setOrigin(int64_t timeMs) { origin_ = timeMs; }

private:
    VideoTrack() = default;

    AVBSFContext* filter_ = nullptr;
    int streamIndex_ = -1;
    int64_t origin_ = 0;
    VideoStream description_;
    std::deque<MediaFrame> waiting_;
};

} // namespace tonvale
