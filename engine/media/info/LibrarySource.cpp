#include "LibrarySource.h"

#include "ByteOrder.h"
#include "KWAudioCodecAPI.h"
#include "StreamDescription.h"

#include <algorithm>
#include <cinttypes>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

extern "C" {
#include <libavformat/avformat.h>
}

namespace tonvale {

using namespace source_result;

LibrarySource::LibrarySource(std::unique_ptr<DataReader> reader, const ContainerFormat& format,
                             OpenNested openNested, std::stop_token stop)
    : stop_(stop), openNested_(std::move(openNested)),
      input_(std::move(reader), format.start, stop, format.end), packet_(av_packet_alloc()) {}

LibrarySource::~LibrarySource() {
    av_packet_free(&packet_);
    avformat_close_input(&context_);
}

MediaSource::Opened LibrarySource::open(std::unique_ptr<DataReader> reader, const ContainerFormat& format,
                                        const std::string& address, OpenNested openNested,
                                        std::stop_token stop) {
    std::unique_ptr<LibrarySource> source(
        new LibrarySource(std::move(reader), format, std::move(openNested), std::move(stop)));
    if (const int32_t code = source->openContainer(format.library, address))
        return MediaFailure{code, source->httpStatus()};
    return source;
}

int LibrarySource::openNestedInput(AVIOContext** context, const char* address, AVDictionary* options) {
    std::unique_ptr<DataReader> reader = openNested_ ? openNested_(address) : nullptr;
    if (!reader)
        return AVERROR(EPERM);
    const auto number = [&](const char* name, int64_t otherwise) {
        const AVDictionaryEntry* entry = av_dict_get(options, name, nullptr, 0);
        return entry ? std::strtoll(entry->value, nullptr, 10) : otherwise;
    };
    // Freed again in io_close2.
    auto input = std::make_unique<AvioInput>(std::move(reader), number("offset", 0), stop_,
                                             number("end_offset", std::numeric_limits<int64_t>::max()));
    *context = input.release()->context();
    return 0;
}

int32_t LibrarySource::openContainer(const AVInputFormat* format, const std::string& address) {
    context_ = avformat_alloc_context();
    if (!context_ || !packet_)
        return codec_result::outOfMemory;
    context_->pb = input_.context();
    context_->opaque = this;
    context_->interrupt_callback = {
        [](void* self) { return int(static_cast<LibrarySource*>(self)->stop_.stop_requested()); }, this};
    context_->io_open = [](AVFormatContext* context, AVIOContext** input, const char* nested, int,
                           AVDictionary** options) {
        return static_cast<LibrarySource*>(context->opaque)
            ->openNestedInput(input, nested, options ? *options : nullptr);
    };
    context_->io_close2 = [](AVFormatContext* context, AVIOContext* input) {
        const std::unique_ptr<AvioInput> nested(static_cast<AvioInput*>(input->opaque));
        static_cast<LibrarySource*>(context->opaque)->nestedFailed_ |= nested->hasFailed();
        return 0;
    };

    // These keep their index anywhere in the file, or tell their length only by its last time. The others
    // would only look for tags at the end, which over a network costs a listener the time of another request.
    const std::string_view name = format->name;
    const bool needsSeeking = name.starts_with("mov") || name == "ape" || name == "flv" || name == "mpegts";
    const bool canSeek = input_.reader().canSeek();
    input_.allowSeeking(canSeek && (input_.reader().isLocal() || needsSeeking));
    AVDictionary* options = nullptr;
    if (name == "hls")
        av_dict_set(&options, "http_persistent", "0", 0); // would take our input for one of its own
    const int opened = avformat_open_input(&context_, address.c_str(), format, &options);
    av_dict_free(&options);
    if (opened < 0 || avformat_find_stream_info(context_, nullptr) < 0)
        return cannotOpen;
    input_.allowSeeking(canSeek);

    const int index = av_find_best_stream(context_, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    if (index < 0)
        return cannotOpen;
    video_ = VideoTrack::open(*context_);
    for (int i = 0; i < int(context_->nb_streams); ++i) {
        const bool isUsed = i == index || (video_ && i == video_->streamIndex());
        context_->streams[i]->discard = isUsed ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    stream_ = context_->streams[index];
    audio_ = describeStream(*stream_);
    if (audio_.codec == 0)
        return unknownCodec;
    if (audio_.format.sampleRate == 0 || audio_.format.channels == 0 || nextPacket() != 0)
        return cannotOpen;
    packetWaits_ = true;
    firstTimestamp_ = timeOrigin_ = packet_->pts;
    frameLength_ =
        std::max<int64_t>(stream_->codecpar->frame_size, av_rescale_q(packet_->duration, stream_->time_base,
                                                                      {1, int(audio_.format.sampleRate)}));
    firstFrameOffset_ = input_.start() + std::max<int64_t>(packet_->pos, 0);
    describeLength();
    return 0;
}

void LibrarySource::describeLength() {
    const int64_t rate = audio_.format.sampleRate;
    audio_.skipFrames = encoderDelay();
    int64_t frames =
        stream_->duration > 0
            ? av_rescale_q(stream_->duration, stream_->time_base, {1, int(rate)})
            : av_rescale_q(std::max<int64_t>(context_->duration, 0), AV_TIME_BASE_Q, {1, int(rate)});

    const Mp3Tag tag = audio_.codec == audio_codec::mp3
                           ? readMp3Tag(input_.reader(), input_.start(), frameLength_)
                           : Mp3Tag();
    const bool isTagWrong = tag.rate != Mp3Tag::Rate::unknown &&
                            !tag.fits(input_.reader(), input_.start(), input_.size(), frameLength_);
    rateKind_ = tag.rate;
    const bool isGuess = isTagWrong || context_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE;
    if (isGuess && canCountFrames())
        frames = countFrames() - audio_.skipFrames;

    if (audio_.codec != audio_codec::mp3)
        audio_.totalFrames = lengthWithoutPadding(frames);
    else if (!isTagWrong || frames + audio_.skipFrames == tag.allFrames)
        audio_.totalFrames = tag.soundFrames;
    audio_.isDurationGuessed = isGuess && !canCountFrames();
    frames = limitLength(frames);
    if (video_)
        video_->setOrigin(av_rescale_q(firstTimestamp_, stream_->time_base, {1, 1000}) +
                          av_rescale(audio_.skipFrames, 1000, rate));
    audio_.durationMs = av_rescale(audio_.totalFrames > 0 ? audio_.totalFrames : frames, 1000, rate);
}

// What an encoder put in front of the sound, in sample frames.
uint32_t LibrarySource::encoderDelay() const {
    size_t size = 0;
    const uint8_t* skip = av_packet_get_side_data(packet_, AV_PKT_DATA_SKIP_SAMPLES, &size);
    if (!skip || size < 4)
        return 0;
    const uint32_t delay = littleEndian(skip, 4);
    if (audio_.codec != audio_codec::aac)
        return delay;
    // Counted as the file counts time, perhaps that of the sound before band replication.
    return uint32_t(av_rescale_q(delay, stream_->time_base, {1, int(audio_.format.sampleRate)}));
}

// Where there is a delay, an edit list leaves out the padding as well, to a millisecond. Encoders
// of MP4 songs also note the exact length in a tag.
int64_t LibrarySource::lengthWithoutPadding(int64_t edited) const {
    if (audio_.skipFrames == 0)
        return 0;
    const AVDictionaryEntry* note = av_dict_get(context_->metadata, "iTunSMPB", nullptr, 0);
    unsigned delay = 0;
    uint64_t noted = 0;
    const bool isWhole = note && std::sscanf(note->value, "%*x %x %*x %" SCNx64, &delay, &noted) == 2;
    return isWhole && delay == audio_.skipFrames && noted > 0 && noted < uint64_t(edited) ? int64_t(noted)
                                                                                          : edited;
}

// A damaged header may claim any length.
int64_t LibrarySource::limitLength(int64_t frames) {
    const double bytesASecond = lowestByteRate(*stream_);
    if (bytesASecond <= 0 || size() <= 0)
        return frames;
    const int64_t rate = audio_.format.sampleRate;
    const int64_t most = int64_t(double(size()) / bytesASecond * double(rate)) + 1;
    if (audio_.totalFrames > most)
        audio_.totalFrames = 0;
    if (frames <= most)
        return frames;
    const int64_t bitRate = stream_->codecpar->bit_rate;
    return bitRate > 0 ? std::min(most, av_rescale(size(), 8 * rate, bitRate)) : 0;
}

// Bare AAC, AMR and MP3 frames tell no length, and their first few mislead when the rate varies. To
// read all of a file takes 10 ms for four minutes.
bool LibrarySource::canCountFrames() const {
    constexpr int64_t mostRead = 64 << 20;
    return input_.reader().isLocal() && size() <= mostRead &&
           audio_.codec != audio_codec::dts; // whose rate is constant
}

int64_t LibrarySource::countFrames() {
    int64_t end = 0;
    while (nextPacket() == 0)
        end = firstSampleOf(*packet_) + frameLength_;
    return seekToSample(0) == 0 ? end : 0;
}

int32_t LibrarySource::nextPacket() {
    if (std::exchange(packetWaits_, false))
        return 0;
    // Damaged packets are passed over, a file of nothing else ends.
    for (int damaged = 0; damaged < 1000;) {
        av_packet_unref(packet_);
        const int result = av_read_frame(context_, packet_);
        if (input_.hasFailed() || result == AVERROR_EXIT || stop_.stop_requested())
            return cannotOpen;
        if (result == AVERROR_EOF)
            return nestedFailed_ ? cannotOpen : ended;
        if (result < 0)
            ++damaged;
        else if (video_ && packet_->stream_index == video_->streamIndex())
            video_->add(*packet_);
        else if (packet_->stream_index == stream_->index && packet_->size > 0 &&
                 packet_->pts != AV_NOPTS_VALUE) {
            noteRate();
            return 0;
        }
    }
    return ended;
}

int64_t LibrarySource::firstSampleOf(const AVPacket& packet) const {
    const int64_t rate = audio_.format.sampleRate;
    const AVRational timeBase = stream_->time_base;
    const int64_t sample = av_rescale_q(packet.pts - timeOrigin_, timeBase, {1, int(rate)});
    // Streams timed in milliseconds or at 90 kHz: frames of one length start at its multiples.
    const int64_t frameSize = stream_->codecpar->frame_size;
    if (frameSize > 0 && timeBase.den % (rate * timeBase.num) != 0)
        return (sample + frameSize / 2) / frameSize * frameSize;
    return sample;
}

int32_t LibrarySource::read(MediaFrame& frame) {
    const int32_t code = nextPacket();
    if (video_ && video_->take(frame)) {
        packetWaits_ = code == 0;
        return 0;
    }
    if (code != 0)
        return code;
    frame.kind = MediaFrame::Kind::audio;
    frame.firstSample = firstSampleOf(*packet_);
    frame.timeMs = av_rescale(frame.firstSample - audio_.skipFrames, 1000, audio_.format.sampleRate);
    convertPacket(*stream_, packet_->data, size_t(packet_->size), frame);
    return 0;
}

int32_t LibrarySource::seek(int64_t timeMs) {
    input_.forgetFailure();
    nestedFailed_ = false;
    const int64_t rate = audio_.format.sampleRate;
    const int64_t wanted = std::max<int64_t>(timeMs, 0) * rate / 1000 + audio_.skipFrames;
    const int64_t runUp = int64_t(runUpFrames(audio_.codec)) * frameLength_;
    return seekToSample(std::max<int64_t>(wanted - runUp, 0));
}

// In an MP3 the third byte of every frame tells its bit rate.
void LibrarySource::noteRate() {
    if (audio_.codec != audio_codec::mp3 || packet_->size < 4)
        return;
    const int rate = packet_->data[2] >> 4;
    framesOfOneRate_ = rate == frameRate_ ? framesOfOneRate_ + 1 : 0;
    frameRate_ = rate;
}

// After a jump by proportion the demuxer's times are a frame or two off. With a
// constant rate the place in the file tells which frame this is.
void LibrarySource::placeByOffset() {
    const auto frameLength = double(stream_->codecpar->frame_size);
    const double kilobits =
        std::round(double(stream_->codecpar->bit_rate) / 1000); // all rates are whole ones
    const double bytesPerFrame = kilobits * 125 * frameLength / double(audio_.format.sampleRate);
    const int64_t offset = input_.start() + packet_->pos - firstFrameOffset_;
    const int64_t sample = std::llround(double(offset) / bytesPerFrame) * int64_t(frameLength);
    timeOrigin_ = packet_->pts - av_rescale_q(sample, {1, int(audio_.format.sampleRate)}, stream_->time_base);
}

int32_t LibrarySource::seekToSample(int64_t sample) {
    const int64_t rate = audio_.format.sampleRate;
    // To find a frame of an MP3 all before it have to be read, which over a network means waiting
    // for them. With a constant rate its place can be calculated.
    constexpr int enoughFrames = 200; // five seconds, for want of an encoder's word
    const bool isConstantRate = rateKind_ == Mp3Tag::Rate::constant ||
                                (rateKind_ == Mp3Tag::Rate::unknown && framesOfOneRate_ >= enoughFrames);
    const bool isCalculated = !input_.reader().isLocal() && audio_.codec == audio_codec::mp3 &&
                              isConstantRate && stream_->codecpar->bit_rate > 0 &&
                              stream_->codecpar->frame_size > 0;
    context_->flags =
        isCalculated ? context_->flags | AVFMT_FLAG_FAST_SEEK : context_->flags & ~AVFMT_FLAG_FAST_SEEK;
    // Then the demuxer reads on from its first jump, else it looks about.
    input_.reader().setLead(isCalculated ? 0 : 64 << 10);
    timeOrigin_ = firstTimestamp_;
    // Some containers only find a place near the wanted one: then from further ahead.
    for (const int64_t ahead : {int64_t(0), rate, 10 * rate, sample}) {
        const int64_t from = std::max<int64_t>(sample - ahead, 0);
        const int64_t timestamp = firstTimestamp_ + av_rescale_q(from, {1, int(rate)}, stream_->time_base);
        packetWaits_ = false;
        if (video_)
            video_->clear();
        if (av_seek_frame(context_, stream_->index, timestamp, AVSEEK_FLAG_BACKWARD) < 0)
            continue;
        int32_t code = nextPacket();
        if (code == 0 && isCalculated)
            placeByOffset();
        if (code == 0 && firstSampleOf(*packet_) > sample && from > 0)
            continue;
        while (code == 0 && packet_->duration > 0 &&
               av_rescale_q(packet_->pts + packet_->duration - timeOrigin_, stream_->time_base,
                            {1, int(rate)}) <= sample)
            code = nextPacket();
        packetWaits_ = code == 0;
        return code == ended ? 0 : code;
    }
    return cannotOpen;
}

} // namespace tonvale
