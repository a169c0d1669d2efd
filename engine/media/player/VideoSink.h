#pragma once

#include "KWVideoCodecAPI.h"
#include "MediaSource.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace tonvale {

// Receives each picture when it is due, on the video render thread.
using PictureReceiver = std::function<void(const KWVideoBuffer&, const KWVideoFormat&)>;

// Decodes a stream's pictures and shows each when the sound has got there; those
// that come too late are left out.
class VideoSink {
public:
    VideoSink(const VideoStream& stream, const KWVideoCodecAPI& decoder, std::function<int64_t()> soundMs,
              PictureReceiver show);
    ~VideoSink();
    VideoSink(const VideoSink&) = delete;
    VideoSink& operator=(const VideoSink&) = delete;

    void push(MediaFrame frame);
    void finish() { push({}); } // the decoder gives out the pictures that it holds back
    void flush();               // after a seek

private:
    void render(std::stop_token stop);
    void decode(std::stop_token stop, MediaFrame& frame, uint32_t epoch);
    bool waitUntilDue(const std::stop_token& stop, int64_t timeMs, uint32_t epoch);

    const KWVideoCodecAPI decoder_;
    void* handle_ = nullptr;
    const std::function<int64_t()> soundMs_;
    const PictureReceiver show_;

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<MediaFrame> frames_;
    uint32_t epoch_ = 0; // counts the flushes
    std::jthread thread_;
};

} // namespace tonvale
