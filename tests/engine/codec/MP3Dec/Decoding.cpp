#include "Decoding.h"

#include "SampleFiles.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

namespace tonvale::mp3::test {

Decoder::Decoder() {
    if (kwGetMP3DecAPI(&table) != 0 || table.Init(&handle) != 0)
        throw std::runtime_error("no decoder");
}

void Decoder::give(std::span<const uint8_t> bytes) {
    input_ = Bytes(bytes.begin(), bytes.end()); // alone, so that reads beyond it show
    KWBuffer buffer{static_cast<int32_t>(input_.size()), input_.data()};
    table.SetInputData(handle, &buffer);
}

Decoder::Output Decoder::take(int32_t capacity) {
    Output output;
    Bytes sound(static_cast<size_t>(capacity) + 1);
    KWBuffer buffer{capacity, sound.data()};
    output.result = table.GetOutputData(handle, &buffer, &output.format);
    output.samples = asSamples({sound.begin(), sound.begin() + buffer.size});
    return output;
}

uint32_t Decoder::bitRate() {
    uint32_t value = 0;
    table.GetParam(handle, codec_param::bitRate, &value);
    return value;
}

Sound decodeAll(std::span<const uint8_t> stream, size_t piece) {
    Decoder decoder;
    Sound sound;
    while (!stream.empty()) {
        const size_t length = std::min(piece, stream.size());
        decoder.give(stream.first(length));
        stream = stream.subspan(length);
        for (;;) {
            const auto output = decoder.take();
            if (output.result == codec_result::needMoreInput)
                break;
            if (output.result != codec_result::ok)
                sound.failures.push_back(output.result);
            sound.samples.insert(sound.samples.end(), output.samples.begin(), output.samples.end());
        }
    }
    return sound;
}

std::vector<int16_t> decodeWithOracle(const std::string& path, Oracle oracle) {
    const std::string decoded = path + ".pcm";
    const std::string command =
        oracle == Oracle::ffmpeg
            ? "ffmpeg -v error -nostdin -y -c:a mp3float -f mp3 -i '" + path + "' -f s16le '" + decoded + "'"
            : "mpg123 -q --no-gapless -s '" + path + "' > '" + decoded + "'";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("the oracle could not decode " + path);
    return asSamples(::test::readFile(decoded));
}

Difference difference(const std::vector<int16_t>& a, const std::vector<int16_t>& b) {
    Difference result;
    const size_t count = std::min(a.size(), b.size());
    for (size_t i = 0; i < count; ++i) {
        const int step = std::abs(a[i] - b[i]);
        result.largest = std::max(result.largest, step);
        result.rms += static_cast<double>(step) * step;
    }
    result.rms = std::sqrt(result.rms / static_cast<double>(std::max<size_t>(count, 1)));
    return result;
}

Bytes readBytes(const std::string& path) {
    const std::string bytes = ::test::readFile(path);
    return {bytes.begin(), bytes.end()};
}

std::vector<int16_t> asSamples(const std::string& bytes) {
    std::vector<int16_t> samples(bytes.size() / 2);
    if (!samples.empty())
        std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

} // namespace tonvale::mp3::test
