#include "PlaySession.h"

#include "CodecGetters.h"
#include "NamedThread.h"

#include <algorithm>

namespace tonvale {
namespace {

using source_result::ended;
constexpr int32_t decoderFailed = -24;

} // namespace

PlaySession::PlaySession(std::unique_ptr<MediaSource> source, Events& events)
    : source_(std::move(source)), events_(events), decode_(*source_) {}

PlaySession::Opened PlaySession::open(Request request, AudioOutput& output, OutputRing& ring, Events& events,
                                      std::stop_token stop) {
    if (const auto* failure = std::get_if<MediaFailure>(&request.source))
        return Failed{failure->code, failure->httpStatus};
    std::unique_ptr<PlaySession> session(
        new PlaySession(std::move(std::get<std::unique_ptr<MediaSource>>(request.source)), events));
    const auto failed = [&](int32_t code) { return Failed{code, session->source_->httpStatus()}; };

    if (const int32_t code = session->decode_.open(); code != 0)
        return failed(code);
    std::vector<MediaFrame> pictures;
    session->decode_.setVideo([&](MediaFrame&& frame) { pictures.push_back(std::move(frame)); });
    do {
        session->firstCode_ = session->decode_.read(session->first_);
    } while (session->firstCode_ == codec_result::needMoreInput && !stop.stop_requested());
    if (session->first_.empty()) // to its end, or to where it broke off, without a sound
        return failed(session->firstCode_ == ended ? decoderFailed : session->firstCode_);

    const uint32_t sampleRate = session->decode_.sampleRate();
    if (const int32_t code = output.open(sampleRate, ring, stop); code != 0)
        return failed(code);
    session->sink_ = std::make_unique<AudioSink>(output, ring, sampleRate, events);
    session->openVideo(std::move(pictures), std::move(request.showPicture));
    session->thread_ =
        startThread("tv-process", [self = session.get()](std::stop_token end) { self->process(end); });
    return session;
}

void PlaySession::openVideo(std::vector<MediaFrame> firstFrames, PictureReceiver showPicture) {
    decode_.setVideo(nullptr);
    KWVideoCodecAPI decoder;
    if (!source_->video() || !showPicture || kwGetH264DecAPI(&decoder) != 0)
        return;
    video_ = std::make_unique<VideoSink>(
        *source_->video(), decoder, [this] { return sink_->positionMs(); }, std::move(showPicture));
    for (MediaFrame& frame : firstFrames)
        video_->push(std::move(frame));
    decode_.setVideo([this](MediaFrame&& frame) { video_->push(std::move(frame)); });
}

PlaySession::~PlaySession() {
    if (!sink_)
        return;
    thread_.request_stop();
    sink_->close();
    thread_.join();
}

void PlaySession::seek(int64_t timeMs, bool report) {
    timeMs = std::max<int64_t>(timeMs, 0);
    if (durationMs() > 0 && !isDurationGuessed())
        timeMs = std::min(timeMs, durationMs());
    std::lock_guard lock(mutex_);
    report = report || (seek_ && seek_->report);
    epoch_ = sink_->flush({timeMs, tempo_, report});
    seek_ = Seek{timeMs, report, tempo_};
    source_->interruption().interrupt();
    changed_.notify_one();
}

// Sound made at the old tempo is made anew.
void PlaySession::setTempo(double tempo) {
    {
        std::lock_guard lock(mutex_);
        if (std::exchange(tempo_, tempo) == tempo)
            return;
    }
    if (!sink_->isPlayedOut())
        seek(positionMs(), false);
}

int64_t PlaySession::positionMs() const {
    const int64_t position = sink_->positionMs();
    if (durationMs() == 0 || isDurationGuessed())
        return position;
    return sink_->isPlayedOut() ? durationMs() : std::min(position, durationMs());
}

void PlaySession::process(std::stop_token stop) {
    produce(stop, 0);
    for (;;) {
        std::unique_lock lock(mutex_);
        if (!changed_.wait(lock, stop, [this] { return seek_.has_value(); }))
            return;
        const Seek seek = *std::exchange(seek_, std::nullopt);
        const uint32_t epoch = epoch_;
        source_->interruption().allowReads();
        lock.unlock();

        stretch_ =
            seek.tempo == 1 ? nullptr : std::make_unique<TimeStretch>(decode_.sampleRate(), seek.tempo);
        first_.clear();
        if (video_)
            video_->flush();
        firstCode_ = decode_.seek(seek.timeMs);
        if (seek.report && firstCode_ == 0)
            events_.onSeekDone();
        produce(stop, epoch);
    }
}

// Sound until the stream ends or a seek makes it useless.
void PlaySession::produce(std::stop_token stop, uint32_t epoch) {
    std::vector<int16_t> samples = std::move(first_);
    int32_t code = firstCode_;
    while (!stop.stop_requested()) {
        const bool isLast = code != 0 && code != codec_result::needMoreInput;
        if (stretch_) {
            stretch_->process(samples);
            if (isLast)
                stretch_->finish(samples);
        }
        if (!samples.empty() && !sink_->push(epoch, samples))
            return;
        if (isLast) {
            if (video_)
                video_->finish();
            httpStatus_ = source_->httpStatus();
            sink_->finish(epoch, code);
            return;
        }
        samples.clear();
        code = decode_.read(samples);
    }
}

} // namespace tonvale
