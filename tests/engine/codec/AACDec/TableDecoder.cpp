/*
 * Drives the decoder through its parameter calls for tests and turns failures into exceptions.
 */
#include "TableDecoder.h"

#include "AacDecoder.h"

#include <stdexcept>

namespace tonvale::test {

TableDecoder::TableDecoder(uint32_t streamForm) : SoundDecoder(kwGetAACDecAPI) {
    set(aac::param::streamForm, streamForm);
}

int32_t TableDecoder::setHeader(Bytes header) {
    // Points into the by-value header, which ends with this call.
    const KWBuffer buffer{static_cast<int32_t>(header.size()), header.data()};
    return table.SetParam(handle, codec_param::codecHeader, &buffer);
}

std::vector<int16_t> TableDecoder::decode(const std::vector<Bytes>& inputs) {
    auto sound = SoundDecoder::decode(inputs);
    // Reports the first failure only; the sound decoded so far is dropped.
    if (!failures.empty())
        throw std::runtime_error("a frame failed: " + std::to_string(failures.front()));
    return sound;
}

std::vector<int16_t> packagedDecoder(const std::string& path) {
    return asSamples(decodeWithOracle(path, "-f s16le"));
}

} // namespace tonvale::test
