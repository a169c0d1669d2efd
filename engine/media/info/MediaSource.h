#pragma once

#include "KWBuffer.h"
#include "StreamHeaders.h"

#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>


namespace tonvale {

constexpr uint32_t fourCC(const char (&text)[5]) {
    return uint32_t(uint8_t(text[0])) | uint32_t(uint8_t(text[1])) << 8 | uint32_t(uint8_t(text[2])) << 16 |
           uint32_t(uint8_t(text[3])) << 24;
}

// The audio stream that plays: enough to choose, set up and feed its decoder.
struct AudioStream {
    uint32_t codec = 0;   // fourCC(" MP3"), " AAC", "ALAC", " AMR", " APE", " DTS", "FLAC", " WMA"; "#WMA" is PCM
    uint32_t subtype = 0; // AAC: fourCC("ADIF"), "ADTS" or "RAW "
    // Codec header for the decoder; bytes are an AAC configuration.
    std::variant<std::monostate, std::vector<uint8_t>, KWAlacHeader, KWAmrHeader, KWApeHeader, KWFlacHeader, KWWmaHeader>
        header;
    std::vector<uint8_t> cookie; // what KWAlacHeader::cookie points into
    KWAudioFormat format;        // as the container tells it; the decoder may know better
    bool floatSamples = false;   // "#WMA" only: samples are 32-bit floats
    int64_t durationMs = 0;      // 0: unknown
    uint32_t skipFrames = 0;     // encoder delay: sample frames to drop at the very start
    int64_t totalFrames = 0;     // sample frames after that, when the file says so; else 0
};

struct MediaFrame {
    enum class Kind { audio, video };
    Kind kind = Kind::audio;
    std::vector<uint8_t> data;
    int64_t timeMs = 0;
    int32_t firstByteOffset = 0;
};

struct VideoStream {
    uint32_t codec = 0; // fourCC("H264")
    std::vector<uint8_t> configuration;
    uint32_t width = 0;
    uint32_t height = 0;
};

// Events from reading and downloading. Called on any of the source's threads;
// implementations only post messages.
class MediaSourceObserver {
public:
    virtual ~MediaSourceObserver() = default;
    virtual void onHttpHeader(int /*status*/) {}
    virtual void onBufferingStarted() {}           // a read has to wait for the network
    virtual void onBufferingEnded() {}
    virtual void onBytesReceived(int64_t /*count*/) {}
    virtual void onStreamCached() {}               // the whole stream is in the cache file, once
};

struct MediaRequest {
    std::string address;   // path, file:// or http(s)://
    std::string cachePath; // empty: none; the stream is kept in a bounded memory window
};

struct MediaFailure {
    int32_t code = 0; // -12 empty address, -19 cannot open or not recognised, ...
    int32_t httpStatus = 0;
};

// An opened address that gives timed frames. Used by one thread; `stop` ends
// every wait inside it, from any thread, at once.
class MediaSource {
public:
    using Opened = std::variant<std::unique_ptr<MediaSource>, MediaFailure>;
    [[nodiscard]] static Opened open(const MediaRequest& request, std::shared_ptr<MediaSourceObserver> observer,
                                     std::stop_token stop);

    virtual ~MediaSource() = default;
    virtual const AudioStream& audio() const = 0;
    virtual const VideoStream* video() const = 0; // null: none
    virtual int64_t size() const = 0;             // bytes of the whole file, -1 unknown

    // 0; -35 at the end; other negative codes: the source failed (httpStatus() then tells more).
    [[nodiscard]] virtual int32_t read(MediaFrame& frame) = 0;
    virtual int32_t httpStatus() const = 0;
    // The next frame read is the last one that starts at or before `timeMs`,
    // or earlier where its decoder needs a run-up: compare MediaFrame::timeMs.
    [[nodiscard]] virtual int32_t seek(int64_t timeMs) = 0;
};

} // namespace tonvale
