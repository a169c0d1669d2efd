#pragma once

#include "AudioDecode.h"
#include "AudioSink.h"
#include "TimeStretch.h"
#include "VideoSink.h"

#include <optional>

namespace tonvale {

// One opened address from its bytes to the output: the processing thread reads,
// decodes and converts; the sink does the rest. Its calls come from the player,
// its events go there and only post.
class PlaySession {
public:
    // What happens besides the sink's events, on the processing thread.
    class Events : public AudioSinkEvents {
    public:
        virtual void onSeekDone() = 0;
    };

    struct Failed {
        int32_t code;
        int32_t httpStatus;
    };
    using Opened = std::variant<std::unique_ptr<PlaySession>, Failed>;

    struct Request {
        MediaSource::Opened source;
        PictureReceiver showPicture; // may be empty
    };

    // Everything up to the first sound, so that what can't be played says so
    // here. `stop` ends it at once, also later; `events` outlives the session.
    [[nodiscard]] static Opened open(Request request, AudioOutput& output, OutputRing& ring, Events& events,
                                     std::stop_token stop);
    ~PlaySession();

    void play() { sink_->play(); }
    void pause() { sink_->pause(); }
    void followVolume() { sink_->followVolume(); }
    void seek(int64_t timeMs, bool report = true); // `report`: onSeekDone() follows
    void setTempo(double tempo);
    int64_t positionMs() const;
    int64_t durationMs() const { return source_->audio().durationMs; }
    bool isDurationGuessed() const { return source_->audio().isDurationGuessed; }
    int64_t size() const { return source_->size(); }
    int32_t httpStatus() const { return httpStatus_; }

private:
    struct Seek {
        int64_t timeMs;
        bool report;
        double tempo;
    };

    explicit PlaySession(std::unique_ptr<MediaSource> source, Events& events);
    void openVideo(std::vector<MediaFrame> firstFrames, PictureReceiver showPicture);
    void process(std::stop_token stop);
    void produce(std::stop_token stop, uint32_t epoch);

    std::unique_ptr<MediaSource> source_;
    Events& events_;
    CKWAudioDecode decode_;
    std::vector<int16_t> first_; // sound decoded while opening
    int32_t firstCode_ = 0;
    std::unique_ptr<TimeStretch> stretch_; // null at the song's own tempo
    std::unique_ptr<AudioSink> sink_;
    std::unique_ptr<VideoSink> video_;
    std::atomic<int32_t> httpStatus_ = 0;

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::optional<Seek> seek_;
    double tempo_ = 1;
    uint32_t epoch_ = 0;
    std::jthread thread_;
};

} // namespace tonvale
