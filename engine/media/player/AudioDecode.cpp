#include "AudioDecode.h"

#include <algorithm>
#include <utility>

namespace tonvale {
namespace {

using namespace codec_result;
using source_result::ended;

constexpr size_t stepFrames = 20480;
// More than any decoder delivers at once: a FLAC frame of 65,535 frames, 8 channels, 24 bits.
constexpr size_t largestOutput = 65535 * 8 * 3;
constexpr size_t usualOutput = 192 * 1024;
constexpr int callsPerStep = 1000;

constexpr uint32_t aacStreamForm = 0x2020002;
constexpr uint32_t aacSbrOff = 0x202000B;
constexpr uint32_t aacParametricStereoOff = 0x202000C;

size_t frameSize(const KWAudioFormat& format) {
    return size_t(format.channels) * (format.bitsPerSample / 8);
}

} // namespace

CKWAudioDecode::CKWAudioDecode(MediaSource& source) : source_(source) {}

int32_t CKWAudioDecode::loadDecoder() {
    const AudioStream& stream = source_.audio();
    if (const int32_t code = plugin_.initPlugin(stream); code != ok)
        return code;
    if (stream.codec == audio_codec::aac) {
        for (const auto& [subtype, form] : {std::pair(fourCC("ADIF"), 2), std::pair(fourCC("ADTS"), 1),
                                            std::pair(fourCC("LOAS"), 4), std::pair(fourCC("RAW "), 0)}) {
            if (stream.subtype == subtype)
                plugin_.setParam(aacStreamForm, &form);
        }
        const int32_t off = coreOnly_;
        plugin_.setParam(aacSbrOff, &off);
        plugin_.setParam(aacParametricStereoOff, &off);
    }
    return ok;
}

int32_t CKWAudioDecode::open(bool coreOnly) {
    coreOnly_ = coreOnly;
    const AudioStream& stream = source_.audio();
    if (const int32_t code = loadDecoder(); code != ok)
        return code;
    if (plugin_.getParam(codec_param::format, &format_) != ok || format_.sampleRate == 0 ||
        format_.channels == 0) {
        format_ = stream.format;
        if (stream.codec != audio_codec::pcm)
            format_.bitsPerSample = 16;
        plugin_.setParam(codec_param::format, &format_);
    }
    wantedFrom_ = stream.skipFrames;
    wantedTo_ = stream.totalFrames > 0 ? stream.skipFrames + stream.totalFrames : 0;
    const bool large = stream.codec == audio_codec::flac || stream.codec == audio_codec::alac;
    pcm_.resize(large ? largestOutput : usualOutput);
    return ok;
}

int32_t CKWAudioDecode::seek(int64_t timeMs) {
    const AudioStream& stream = source_.audio();
    if (const int32_t code = source_.seek(timeMs); code != ok)
        return code;
    // Once flushed the AAC decoder swallows a frame. Seeks to the first three, which take up to
    // 384 ms, find none in front to spare.
    if (timeMs < 400 && stream.codec == audio_codec::aac) {
        if (const int32_t code = loadDecoder(); code != ok)
            return code;
    } else {
        plugin_.resetPlugin();
    }
    if (converter_)
        converter_->reset();
    hungry_ = true;
    finished_ = false;
    fed_.clear();
    located_ = false;
    wantedFrom_ = stream.skipFrames + timeMs * stream.format.sampleRate / 1000;
    return ok;
}

int32_t CKWAudioDecode::read(std::vector<int16_t>& samples) {
    const size_t enough = samples.size() + stepFrames * 2;
    for (int calls = 0; samples.size() < enough; ++calls) {
        if (calls == callsPerStep) {
            plugin_.resetPlugin();
            hungry_ = true;
            return samples.empty() ? needMoreInput : ok;
        }
        int32_t code = hungry_ ? feed() : ok;
        if (code == ok)
            code = take(samples);
        if (code == ended && converter_)
            converter_->finish(samples);
        if (code != ok)
            return code;
    }
    return ok;
}

int32_t CKWAudioDecode::feed() {
    for (;;) {
        const int32_t code = source_.read(frame_);
        if (code == ended && !std::exchange(finished_, true)) {
            KWBuffer end; // for the sound that the decoder holds back
            plugin_.setInputData(end);
            hungry_ = false;
            return ok;
        }
        if (code != ok)
            return code;
        if (frame_.kind == MediaFrame::Kind::audio)
            break;
        if (video_)
            video_(std::move(frame_));
    }
    KWBuffer input;
    input.size = int32_t(frame_.data.size());
    input.data = frame_.data.data();
    input.time = frame_.timeMs;
    input.firstByteOffset = frame_.firstByteOffset;
    plugin_.setInputData(input);
    hungry_ = false;
    fed_.push_back(frame_.firstSample);
    if (fed_.size() > 2) // no decoder is two inputs behind: that one gave no sound
        fed_.pop_front();
    return ok;
}

// One call to the decoder. Damaged frames are passed over.
int32_t CKWAudioDecode::take(std::vector<int16_t>& samples) {
    KWBuffer output;
    output.size = int32_t(pcm_.size());
    output.data = pcm_.data();
    KWAudioFormat format = format_;
    const int32_t code = plugin_.getOutputData(output, format);
    if (code == needMoreInput) {
        hungry_ = true;
        return ok;
    }
    locate();
    if (code == cannotContinue)
        return ended;
    const bool hasSound = code == ok || code == outputTooSmall; // that gives what fits, if anything
    if (!hasSound || output.size <= 0 || frameSize(format) == 0)
        return ok;

    const int64_t first = next_;
    next_ += output.size / int64_t(frameSize(format));
    if (format != format_) {
        format_ = format;
        if (converter_) // the stream has changed: its sound goes on from here
            return ok;
    }
    keepWanted(first, output);
    if (output.size == 0)
        return ok;
    located_ = true;
    if (!converter_) {
        outputRate_ = AudioConverter::outputRate(format.sampleRate);
        converter_ = std::make_unique<AudioConverter>(outputRate_, source_.audio().floatSamples);
    }
    return converter_->convert(output, format, samples);
}

void CKWAudioDecode::locate() {
    if (fed_.empty())
        return;
    const auto* wma = std::get_if<KWWmaHeader>(&source_.audio().header);
    const bool isWmaLossless = wma && wma->formatTag == 0x163;
    if (!located_) {
        // WMA Lossless sounds at once if its frames tell their length. An input that gave nothing
        // was then passed over, as none of its frames could be decoded without those before.
        const bool isPrompt = isWmaLossless && (wma->encoderOptions & 0x40) != 0;
        const int64_t start = isPrompt ? fed_.back() : fed_.front();
        next_ = start * format_.sampleRate / source_.audio().format.sampleRate;
    }
    fed_.pop_front();
    // Its inputs give many frames each, the last one only with the next input: just the first
    // sound of all starts where an input does.
    located_ |= isWmaLossless;
}

// Cuts `output`, which starts at `first`, to what lies in the wanted range.
void CKWAudioDecode::keepWanted(int64_t first, KWBuffer& output) const {
    const int64_t rate = source_.audio().format.sampleRate;
    const auto size = int64_t(frameSize(format_));
    const int64_t frames = output.size / size;
    const int64_t from = std::clamp<int64_t>(wantedFrom_ * format_.sampleRate / rate - first, 0, frames);
    const int64_t to = wantedTo_ == 0
                           ? frames
                           : std::clamp<int64_t>(wantedTo_ * format_.sampleRate / rate - first, from, frames);
    output.data += from * size;
    output.size = int32_t((to - from) * size);
}

} // namespace tonvale
