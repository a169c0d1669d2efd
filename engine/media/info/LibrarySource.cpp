#include "LibrarySource.h"

#include "ByteOrder.h"
#include "KWAudioCodecAPI.h"
#include "Mp3Length.h"
#include "StreamDescription.h"

#include <algorithm>
#include <utility>

extern "C" {
#include <libavformat/avformat.h>
}

namespace tonvale {

using namespace source_result;

LibrarySource::LibrarySource(std::unique_ptr<DataReader> reader, int64_t start, std::stop_token stop)
    : stop_(stop), input_(std::move(reader), start, stop), packet_(av_packet_alloc()) {}

LibrarySource::~LibrarySource() {
    av_packet_free(&packet_);
    avformat_close_input(&context_);
}

MediaSource::Opened LibrarySource::open(std::unique_ptr<DataReader> reader, const ContainerFormat& format,
                                        std::stop_token stop) {
    std::unique_ptr<LibrarySource> source(
        new LibrarySource(std::move(reader), format.start, std::move(stop)));
    if (const int32_t code = source->openContainer(format.library))
        return MediaFailure{code, source->httpStatus()};
    return source;
}

int32_t LibrarySource::openContainer(const AVInputFormat* format) {
    context_ = avformat_alloc_context();
    if (!context_ || !packet_)
        return codec_result::outOfMemory;
    context_->pb = input_.context();
    context_->opaque = this;
    context_->interrupt_callback = {
        [](void* self) { return int(static_cast<LibrarySource*>(self)->stop_.stop_requested()); }, this};
    // A file names no other files or addresses for us to open.
    context_->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
        return AVERROR(EPERM);
    };

    if (avformat_open_input(&context_, "", format, nullptr) < 0 ||
        avformat_find_stream_info(context_, nullptr) < 0)
        return cannotOpen;
    const int index = av_find_best_stream(context_, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    if (index < 0)
        return cannotOpen;
    for (unsigned i = 0; i < context_->nb_streams; ++i)
        context_->streams[i]->discard = int(i) == index ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    stream_ = context_->streams[index];
    audio_ = describeStream(*stream_);
    if (audio_.codec == 0)
        return unknownCodec;
    if (audio_.format.sampleRate == 0 || audio_.format.channels == 0 || nextPacket() != 0)
        return cannotOpen;
    packetWaits_ = true;
    firstTimestamp_ = packet_->pts;
    frameLength_ = av_rescale_q(packet_->duration, stream_->time_base, {1, int(audio_.format.sampleRate)});
    firstFrameOffset_ = input_.start() + std::max<int64_t>(packet_->pos, 0);
    describeLength();
    return 0;
}

void LibrarySource::describeLength() {
    const int64_t rate = audio_.format.sampleRate;
    size_t skipSize = 0;
    if (const uint8_t* skip = av_packet_get_side_data(packet_, AV_PKT_DATA_SKIP_SAMPLES, &skipSize);
        skip && skipSize >= 4)
        audio_.skipFrames = littleEndian(skip, 4);

    int64_t frames =
        stream_->duration > 0
            ? av_rescale_q(stream_->duration, stream_->time_base, {1, int(rate)})
            : av_rescale_q(std::max<int64_t>(context_->duration, 0), AV_TIME_BASE_Q, {1, int(rate)});
    if (audio_.codec == fourCC(" MP3"))
        audio_.totalFrames = mp3SoundFrames(input_.reader(), input_.start(), stream_->codecpar->frame_size);
    else if (audio_.skipFrames > 0)
        audio_.totalFrames = frames; // an edit list, which leaves out the padding as well

    // A damaged header may claim any length.
    if (const double bytesASecond = lowestByteRate(*stream_); bytesASecond > 0 && size() > 0) {
        const int64_t most = int64_t(double(size()) / bytesASecond * double(rate)) + 1;
        if (frames > most) {
            const int64_t bitRate = stream_->codecpar->bit_rate;
            frames = bitRate > 0 ? av_rescale(size(), 8 * rate, bitRate) : 0;
        }
        if (audio_.totalFrames > most)
            audio_.totalFrames = 0;
    }
    if (audio_.totalFrames > 0)
        frames = audio_.totalFrames;
    audio_.durationMs = av_rescale(frames, 1000, rate);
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
            return ended;
        if (result < 0)
            ++damaged;
        else if (packet_->stream_index == stream_->index && packet_->size > 0 &&
                 packet_->pts != AV_NOPTS_VALUE)
            return 0;
    }
    return ended;
}

int64_t LibrarySource::firstSampleOf(const AVPacket& packet) const {
    const int64_t rate = audio_.format.sampleRate;
    const AVRational timeBase = stream_->time_base;
    const int64_t sample = av_rescale_q(packet.pts - firstTimestamp_, timeBase, {1, int(rate)});
    // Streams timed in milliseconds or at 90 kHz: frames of one length start at its multiples.
    const int64_t frameSize = stream_->codecpar->frame_size;
    if (frameSize > 0 && timeBase.den % (rate * timeBase.num) != 0)
        return (sample + frameSize / 2) / frameSize * frameSize;
    return sample;
}

int32_t LibrarySource::read(MediaFrame& frame) {
    if (const int32_t code = nextPacket())
        return code;
    frame.kind = MediaFrame::Kind::audio;
    frame.firstSample = firstSampleOf(*packet_);
    frame.timeMs = av_rescale(frame.firstSample - audio_.skipFrames, 1000, audio_.format.sampleRate);
    convertPacket(*stream_, packet_->data, size_t(packet_->size), frame);
    return 0;
}

int32_t LibrarySource::seek(int64_t timeMs) {
    const int64_t rate = audio_.format.sampleRate;
    const int64_t wanted = std::max<int64_t>(timeMs, 0) * rate / 1000 + audio_.skipFrames;
    const int64_t runUp = int64_t(runUpFrames(audio_.codec)) * frameLength_;
    return seekToSample(std::max<int64_t>(wanted - runUp, 0));
}

int32_t LibrarySource::seekToSample(int64_t sample) {
    const int64_t rate = audio_.format.sampleRate;
    // Some containers only find a place near the wanted one: then from further ahead.
    for (const int64_t ahead : {int64_t(0), rate, 10 * rate, sample}) {
        const int64_t from = std::max<int64_t>(sample - ahead, 0);
        const int64_t timestamp = firstTimestamp_ + av_rescale_q(from, {1, int(rate)}, stream_->time_base);
        packetWaits_ = false;
        if (av_seek_frame(context_, stream_->index, timestamp, AVSEEK_FLAG_BACKWARD) < 0)
            continue;
        int32_t code = nextPacket();
        if (code == 0 && firstSampleOf(*packet_) > sample && from > 0)
            continue;
        while (code == 0 && packet_->duration > 0 &&
               av_rescale_q(packet_->pts + packet_->duration - firstTimestamp_, stream_->time_base,
                            {1, int(rate)}) <= sample)
            code = nextPacket();
        packetWaits_ = code == 0;
        return code == ended ? 0 : code;
    }
    return cannotOpen;
}

} // namespace tonvale
