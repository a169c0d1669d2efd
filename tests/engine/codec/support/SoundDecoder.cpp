/*
 * Wraps the driver's calls so that tests get 16-bit samples instead of bytes, and turns a
 * parameter that can't be read into an exception.
 */
#include "SoundDecoder.h"

#include <stdexcept>

namespace tonvale::test {

SoundDecoder::Output SoundDecoder::take(int32_t capacity) {
    const auto output = CodecDriver::take(capacity);
    return {output.result, asSamples(output.sound), output.format};
}

std::vector<int16_t> SoundDecoder::decode(const std::vector<Bytes>& inputs) {
    // One frame for each input, in the same order, with only its data filled in.
    std::vector<MediaFrame> frames(inputs.size());
    for (size_t i = 0; i < inputs.size(); ++i)
        frames[i].data = inputs[i];
    return asSamples(CodecDriver::decode(frames));
}

uint32_t SoundDecoder::get(uint32_t id) {
    uint32_t value = 0;
    if (table.GetParam(handle, id, &value) != 0)
        throw std::runtime_error("the parameter can't be read");
    return value;
}

} // namespace tonvale::test
