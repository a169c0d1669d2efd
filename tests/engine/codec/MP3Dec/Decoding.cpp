/*
 * Decodes whole streams for the MP3 tests, either with the decoder under test or with ffmpeg or
 * mpg123 as a separate process.
 */
#include "Decoding.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

namespace tonvale::mp3::test {

Sound decodeAll(std::span<const uint8_t> stream, size_t piece) {
    std::vector<Bytes> pieces;
    // The piece must not be 0, or the stream would never get shorter. SIZE_MAX gives it whole.
    while (!stream.empty()) {
        const auto next = stream.first(std::min(piece, stream.size()));
        pieces.emplace_back(next.begin(), next.end());
        stream = stream.subspan(next.size());
    }
    Decoder decoder;
    auto samples = decoder.decode(pieces);
    return {std::move(samples), std::move(decoder.failures)};
}

std::vector<int16_t> decodeWithOracle(const std::string& path, Oracle oracle) {
    const std::string decoded = path + ".pcm";
    // --no-gapless keeps mpg123 from trimming the encoder's delay and padding, which would change
    // the length.
    const std::string command =
        oracle == Oracle::ffmpeg
            ? "ffmpeg -v error -nostdin -y -c:a mp3float -f mp3 -i '" + path + "' -f s16le '" + decoded + "'"
            : "mpg123 -q --no-gapless -s '" + path + "' > '" + decoded + "'";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("the oracle could not decode " + path);
    return asSamples(readBytes(decoded));
}

} // namespace tonvale::mp3::test
