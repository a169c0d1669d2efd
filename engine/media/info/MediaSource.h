#pragma once

#include "Interruption.h"
#include "KWBuffer.h"
#include "MediaSourceObserver.h"
#include "StreamHeaders.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>

namespace tonvale {

namespace source_result {
inline constexpr int32_t emptyAddress = -12;
inline constexpr int32_t cannotOpen = -19; // also: its bytes can't be read any more
inline constexpr int32_t unknownCodec = -28;
inline constexpr int32_t ended = -35;
} // namespace source_result

constexpr uint32_t fourCC(const char (&text)[5]) {
    return uint32_t(uint8_t(text[0])) | uint32_t(uint8_t(text[1])) << 8 | uint32_t(uint8_t(text[2])) << 16 |
           uint32_t(uint8_t(text[3])) << 24;
}

// Scrambled song files name their codec so, too.
namespace audio_codec {
inline constexpr uint32_t pcm = fourCC("#WMA");
inline constexpr uint32_t mp3 = fourCC(" MP3");
inline constexpr uint32_t aac = fourCC(" AAC");
inline constexpr uint32_t alac = fourCC("ALAC");
inline constexpr uint32_t amr = fourCC(" AMR");
inline constexpr uint32_t ape = fourCC(" APE");
inline constexpr uint32_t dts = fourCC(" DTS");
inline constexpr uint32_t flac = fourCC("FLAC");
inline constexpr uint32_t wma = fourCC(" WMA");
} // namespace audio_codec

// The audio stream that plays: enough to choose, set up and feed its decoder.
struct AudioStream {
    uint32_t codec = 0;   // of audio_codec
    uint32_t subtype = 0; // AAC: fourCC("ADIF"), "ADTS", "LOAS" or "RAW "
    // Codec header for the decoder; bytes are an AAC configuration.
    std::variant<std::monostate, std::vector<uint8_t>, KWAlacHeader, KWAmrHeader, KWApeHeader, KWFlacHeader,
                 KWWmaHeader>
        header;
    std::vector<uint8_t> cookie;    // of a KWAlacHeader, which gets its pointer on the way to the decoder
    KWAudioFormat format;           // as the container tells it; the decoder may know better
    bool floatSamples = false;      // PCM only: samples are 32-bit floats
    int64_t durationMs = 0;         // 0: unknown
    bool isDurationGuessed = false; // from the first frames' bit rate
    uint32_t skipFrames = 0;        // encoder delay: sample frames to drop at the very start
    int64_t totalFrames = 0;        // sample frames after that when an encoder padded the end; else 0
};

// An ALAC stream's header as its decoder takes it; it points into the stream.
inline KWAlacHeader withCookie(KWAlacHeader header, const AudioStream& stream) {
    header.cookie = stream.cookie.data();
    header.cookieSize = stream.cookie.size();
    return header;
}

struct MediaFrame {
    enum class Kind { audio, video };
    Kind kind = Kind::audio;
    std::vector<uint8_t> data;
    int64_t timeMs = 0; // from the first sound heard: below 0 while only encoder delay comes out
    // Audio: where its sound starts, in sample frames at AudioStream::format.sampleRate counted
    // from the first one decoded. The exact form of timeMs: sound time 0 is at skipFrames.
    int64_t firstSample = 0;
    int32_t firstByteOffset = 0;
};

struct VideoStream {
    uint32_t codec = 0; // fourCC("H264")
    std::vector<uint8_t> configuration;
    uint32_t width = 0;
    uint32_t height = 0;
};

struct MediaRequest {
    std::string address;                      // path, file:// or http(s)://
    std::string cachePath;                    // empty: none; the stream is kept in a bounded memory window
    std::chrono::milliseconds patience{8000}; // with a silent server, before each of three tries fails
};

struct MediaFailure {
    int32_t code = 0; // of source_result
    int32_t httpStatus = 0;
};

// An opened address that gives timed frames. Used by one thread; `stop` ends
// every wait inside it, from any thread, at once.
class MediaSource {
public:
    using Opened = std::variant<std::unique_ptr<MediaSource>, MediaFailure>;
    [[nodiscard]] static Opened open(const MediaRequest& request,
                                     std::shared_ptr<MediaSourceObserver> observer, std::stop_token stop);

    virtual ~MediaSource() = default;
    virtual const AudioStream& audio() const = 0;
    virtual const VideoStream* video() const = 0; // null: none
    virtual int64_t size() const = 0;             // bytes of the whole file, -1 unknown
    virtual int64_t firstFrameOffset() const = 0; // the byte at which the first frame starts

    // 0, or a code of source_result: ended, or cannotOpen (httpStatus() then tells more).
    [[nodiscard]] virtual int32_t read(MediaFrame& frame) = 0;
    virtual int32_t httpStatus() const = 0;
    // The next frame read is the one that sounds at `timeMs`, or an earlier one where
    // its decoder needs a run-up: drop what sounds before, by MediaFrame::firstSample.
    [[nodiscard]] virtual int32_t seek(int64_t timeMs) = 0;

    // Any thread: interrupt() makes a read or seek that waits for the network fail at once, until
    // allowReads(). Go on with a seek.
    Interruption& interruption() { return *interruption_; }

private:
    std::shared_ptr<Interruption> interruption_ = std::make_shared<Interruption>();
};

} // namespace tonvale
