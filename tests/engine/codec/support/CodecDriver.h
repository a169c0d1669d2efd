#pragma once

#include "CodecGetters.h"
#include "MediaSource.h"
#include "Samples.h"

#include <span>
#include <vector>

namespace tonvale::test {

// A file's audio stream as its parser gives it.
struct Stream {
    std::unique_ptr<MediaSource> source; // keeps what the codec header points into
    std::vector<MediaFrame> frames;

    const AudioStream& audio() const { return source->audio(); }
};
Stream readStream(const std::string& path);

struct Output {
    int32_t result = 0;
    Bytes sound;
    KWAudioFormat format; // as GetOutputData tells it, if it does

    bool operator==(const Output&) const = default;
};

// A decoder as the player reaches it.
class CodecDriver {
public:
    using Getter = int32_t (*)(KWAudioCodecAPI*);
    explicit CodecDriver(Getter getter);
    CodecDriver(Getter getter, const AudioStream& stream); // with the stream's codec header
    ~CodecDriver() { table.Uninit(handle); }
    CodecDriver(const CodecDriver&) = delete;

    void give(std::span<const uint8_t> bytes, int64_t timeMs = 0, int32_t firstByteOffset = 0);
    void give(const MediaFrame& frame) { give(frame.data, frame.timeMs, frame.firstByteOffset); }
    // `sound` is what came, with any result.
    Output take(int32_t capacity = 1 << 18);
    void flush();
    KWAudioFormat format();

    // Gives each frame and takes until there is no more; results other than 0 and -10 go to `failures`.
    Bytes decode(const std::vector<MediaFrame>& frames, int32_t capacity = 1 << 18);
    std::vector<int32_t> failures;

    KWAudioCodecAPI table;
    void* handle = nullptr;

private:
    Bytes input_;
};

// Drives the decoder through `rounds` damaged copies of the stream, as fuzz::drive
// does, and returns how many frames still came out.
int driveDamaged(CodecDriver::Getter getter, const Stream& stream, int rounds);

// The file's sound from the packaged ffmpeg. `arguments` choose its form.
Bytes decodeWithOracle(const std::string& path, const std::string& arguments);

// In steps of 16 bits, over what both have.
double rmsDifference(const Bytes& a, const Bytes& b);

} // namespace tonvale::test
