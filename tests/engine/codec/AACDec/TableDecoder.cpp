#include "TableDecoder.h"

#include "SampleFiles.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace tonvale::test {

TableDecoder::TableDecoder(uint32_t streamForm) {
    kwGetAACDecAPI(&api);
    api.Init(&handle);
    set(0x2020002, streamForm);
}

uint32_t TableDecoder::get(uint32_t id) {
    uint32_t value = 0;
    if (api.GetParam(handle, id, &value) != 0)
        throw std::runtime_error("parameter can't be read");
    return value;
}

int32_t TableDecoder::setHeader(Bytes header) {
    const KWBuffer buffer{static_cast<int32_t>(header.size()), header.data()};
    return api.SetParam(handle, codec_param::codecHeader, &buffer);
}

void TableDecoder::give(Bytes bytes) {
    input = std::move(bytes);
    input.shrink_to_fit(); // so that the sanitizer sees every read beyond it
    KWBuffer buffer{static_cast<int32_t>(input.size()), input.data()};
    if (!input.empty())
        api.SetInputData(handle, &buffer);
}

TableDecoder::Output TableDecoder::take(int32_t capacity) {
    Output output;
    output.samples.resize(static_cast<size_t>(capacity) / 2);
    KWBuffer buffer{capacity, reinterpret_cast<uint8_t*>(output.samples.data())};
    output.result = api.GetOutputData(handle, &buffer, &output.format);
    output.samples.resize(static_cast<size_t>(buffer.size) / 2);
    return output;
}

std::vector<int16_t> TableDecoder::decode(const std::vector<Bytes>& inputs) {
    std::vector<int16_t> sound;
    for (const Bytes& bytes : inputs) {
        give(bytes);
        for (;;) {
            const Output output = take();
            if (output.result == codec_result::needMoreInput)
                break;
            if (output.result != codec_result::ok)
                throw std::runtime_error("a frame failed: " + std::to_string(output.result));
            sound.insert(sound.end(), output.samples.begin(), output.samples.end());
        }
    }
    return sound;
}

std::vector<int16_t> packagedDecoder(const std::string& path) {
    const std::string decoded = path + ".pcm";
    const std::string command = "ffmpeg -v error -nostdin -y -i '" + path + "' -f s16le '" + decoded + "'";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("ffmpeg can't decode " + path);
    const std::string bytes = ::test::readFile(decoded);
    std::vector<int16_t> samples(bytes.size() / 2);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

Difference compare(const std::vector<int16_t>& a, const std::vector<int16_t>& b) {
    Difference difference{0, 0, a.size() == b.size()};
    const size_t count = std::min(a.size(), b.size());
    for (size_t i = 0; i < count; ++i) {
        const int step = std::abs(a[i] - b[i]);
        difference.largest = std::max(difference.largest, step);
        difference.rms += step * step;
    }
    difference.rms = count > 0 ? std::sqrt(difference.rms / static_cast<double>(count)) : 0;
    return difference;
}

Bytes readBytes(const std::string& path) {
    const std::string bytes = ::test::readFile(path);
    return {bytes.begin(), bytes.end()};
}

} // namespace tonvale::test
