#pragma once

#include "AudioConverter.h"
#include "AudioPluginManager.h"

#include <deque>
#include <functional>

namespace tonvale {

// Turns a source's frames into 16-bit stereo at one rate, from its first sound
// to its last: without what the encoder put before and after. On one thread.
class CKWAudioDecode {
public:
    explicit CKWAudioDecode(MediaSource& source);

    // Loads the decoder. 0, or a code of CKWAudioPluginManager. `coreOnly`: AAC as it is
    // stored, without band replication and parametric stereo.
    [[nodiscard]] int32_t open(bool coreOnly = false);

    // Appends about half a second of sound. 0; -35 at the end, perhaps with the
    // last sound; or the code with which source or format failed.
    [[nodiscard]] int32_t read(std::vector<int16_t>& samples);

    // The next sound read is the one at `timeMs`.
    [[nodiscard]] int32_t seek(int64_t timeMs);

    // Takes the video frames on the way; without it they are dropped.
    void setVideo(std::function<void(MediaFrame&&)> video) { video_ = std::move(video); }

    uint32_t sampleRate() const { return outputRate_; } // known after the first read()

private:
    int32_t loadDecoder();
    int32_t feed();
    int32_t take(std::vector<int16_t>& samples);
    void locate();
    void keepWanted(int64_t first, KWBuffer& output) const;

    MediaSource& source_;
    CKWAudioPluginManager plugin_;
    bool coreOnly_ = false;
    KWAudioFormat format_;
    std::unique_ptr<AudioConverter> converter_;
    uint32_t outputRate_ = 0;

    std::function<void(MediaFrame&&)> video_;
    MediaFrame frame_;
    bool hungry_ = true;    // the decoder has used up its input
    bool finished_ = false; // and knows that there is no more
    std::vector<uint8_t> pcm_;

    // Places in the stream, in sample frames at the container's rate.
    std::deque<int64_t> fed_; // starts of the inputs whose sound has not come out
    int64_t wantedFrom_ = 0;  // sound before is dropped
    int64_t wantedTo_ = 0;    // as is sound after; 0: none
    // The next sound that comes out, at the decoder's rate.
    int64_t next_ = 0;
    bool located_ = false; // next_ only counts on from here
};

} // namespace tonvale
