/*
 * Connects the tests with the decoders' C function tables: it parses files into frames, feeds them
 * to a decoder, collects the sound, and fetches ffmpeg's version for comparison. A CodecDriver is
 * set up with an optional codec header, then used in turns of give and take until the decoder asks
 * for more input. Damaged streams go through fuzz::drive instead, with a fresh decoder for each
 * round but the same header setup.
 */
#include "CodecDriver.h"

#include "FuzzDecoder.h"
#include "Samples.h"

#include <cstdlib>
#include <stdexcept>

namespace tonvale::test {

Stream readStream(const std::string& path) {
    auto opened = MediaSource::open({path, {}}, nullptr, {});
    if (!std::holds_alternative<std::unique_ptr<MediaSource>>(opened))
        throw std::runtime_error("cannot open " + path);
    Stream stream{std::get<std::unique_ptr<MediaSource>>(std::move(opened)), {}};
    // Any result but 0 ends the reading, an error as well as the end of the file.
    for (MediaFrame frame; stream.source->read(frame) == 0;)
        stream.frames.push_back(frame);
    return stream;
}

CodecDriver::CodecDriver(Getter getter) {
    if (getter(&table) != 0 || table.Init(&handle) != 0)
        throw std::runtime_error("no decoder");
}

namespace {

// An ALAC header is first completed from the stream by withCookie; the others are handed over as
// they are. The visit passes a pointer to the actual header type, not to the variant.
int32_t setHeader(const KWAudioCodecAPI& table, void* handle, const AudioStream& stream) {
    if (const auto* const alac = std::get_if<KWAlacHeader>(&stream.header)) {
        const KWAlacHeader whole = withCookie(*alac, stream);
        return table.SetParam(handle, codec_param::codecHeader, &whole);
    }
    return std::visit(
        [&](const auto& header) { return table.SetParam(handle, codec_param::codecHeader, &header); },
        stream.header);
}

} // namespace

CodecDriver::CodecDriver(Getter getter, const AudioStream& stream) : CodecDriver(getter) {
    // The delegated constructor has finished by now, so a throw here still runs the destructor and
    // releases the handle.
    if (const int32_t result = setHeader(table, handle, stream))
        throw std::runtime_error("the decoder refuses its header: " + std::to_string(result));
}

// The copy stays in input_ until the next call, so the bytes outlive this one. The decoder's
// answer is not reported.
void CodecDriver::give(std::span<const uint8_t> bytes, int64_t timeMs, int32_t firstByteOffset) {
    input_ = Bytes(bytes.begin(), bytes.end()); // alone, so that reads beyond it show
    KWBuffer buffer{static_cast<int32_t>(input_.size()), input_.data(), timeMs, firstByteOffset};
    table.SetInputData(handle, &buffer);
}

Output CodecDriver::take(int32_t capacity) {
    Output output;
    // The extra byte keeps the buffer from being empty at a capacity of 0; the decoder is told
    // only of `capacity`.
    output.sound.resize(static_cast<size_t>(capacity) + 1);
    KWBuffer buffer{capacity, output.sound.data()};
    output.result = table.GetOutputData(handle, &buffer, &output.format);
    // When more input is needed, the reported size is not used. With any other result, errors
    // included, that many bytes are kept.
    const bool isNothing = output.result == codec_result::needMoreInput;
    output.sound.resize(isNothing ? 0 : static_cast<size_t>(buffer.size));
    return output;
}

void CodecDriver::flush() {
    const int32_t flag = 1;
    table.SetParam(handle, codec_param::flush, &flag);
}

KWAudioFormat CodecDriver::format() {
    KWAudioFormat format;
    table.GetParam(handle, codec_param::format, &format);
    return format;
}

// Sound that comes with a failure is kept too, and draining goes on until needMoreInput.
// `failures` is not cleared between calls.
Bytes CodecDriver::decode(const std::vector<MediaFrame>& frames, int32_t capacity) {
    Bytes sound;
    for (const MediaFrame& frame : frames) {
        give(frame);
        for (;;) {
            const Output output = take(capacity);
            if (output.result == codec_result::needMoreInput)
                break;
            if (output.result != codec_result::ok)
                failures.push_back(output.result);
            sound.insert(sound.end(), output.sound.begin(), output.sound.end());
        }
    }
    return sound;
}

int driveDamaged(CodecDriver::Getter getter, const Stream& stream, int rounds) {
    // The fixed seed makes the damage repeatable, while one generator for all rounds makes the
    // rounds differ. About half of the frames are damaged.
    std::mt19937 random(7);
    int frames = 0;
    for (int round = 0; round < rounds; ++round) {
        std::vector<Bytes> inputs;
        for (const MediaFrame& frame : stream.frames)
            inputs.push_back(random() % 2 ? fuzz::damaged(frame.data, random) : frame.data);
        frames += fuzz::drive(getter, inputs, [&](KWAudioCodecAPI& table, void* handle) {
            setHeader(table, handle, stream.audio());
        });
    }
    return frames;
}

Bytes decodeWithOracle(const std::string& path, const std::string& arguments) {
    const std::string decoded = path + ".pcm";
    // Writes beside the input and replaces an earlier result; -nostdin keeps ffmpeg from reading
    // the test's own input.
    const std::string command =
        "ffmpeg -v error -nostdin -y -i '" + path + "' " + arguments + " '" + decoded + "'";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("the oracle could not decode " + path);
    return readBytes(decoded);
}

double rmsDifference(const Bytes& a, const Bytes& b) {
    return difference(asSamples(a), asSamples(b)).rms;
}

} // namespace tonvale::test
