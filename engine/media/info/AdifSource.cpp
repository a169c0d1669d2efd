/*
 * Serves an AAC stream with one ADIF header as pieces of up to 2,048 bytes. Opening parses the
 * header for the format and bit rate, from which the duration and the time of each piece are
 * estimated. Reading begins at the header itself, so the first piece contains it.
 */
#include "AdifSource.h"

#include "ProgramConfig.h"

namespace tonvale {

MediaSource::Opened AdifSource::open(std::unique_ptr<DataReader> reader, int64_t start) {
    std::unique_ptr<AdifSource> source(new AdifSource(std::move(reader), start));
    if (!source->readHeader())
        return MediaFailure{source_result::cannotOpen, source->httpStatus()};
    return source;
}

bool AdifSource::readHeader() {
    std::vector<uint8_t> header(4096); // the longest header with one layout and its comment is shorter
    header.resize(size_t(readFully(*reader_, start_, header.data(), int32_t(header.size()))));
    BitReader bits(header);
    aac::StreamParameters stream;
    aac::ProgramConfig program;
    if (aac::readAdifHeader(bits, stream, program) != 0)
        return false;

    // The fields in front of the bit rate are walked again from bit 32, as the rate is needed here
    // too.
    bits = BitReader(header, 32); // behind "ADIF"
    if (bits.flag())
        bits.skip(72); // copyright identifier
    bits.skip(3);      // original, home, variable rate
    bitRate_ = bits.read(23);

    audio_.codec = audio_codec::aac;
    audio_.subtype = fourCC("ADIF");
    audio_.format = {stream.rate, uint32_t(stream.channels), 16};
    audio_.header = std::move(header);
    // Bytes times 8 bits times 1000 ms: 1,000,000 bytes at 128,000 bits a second give 62,500 ms.
    if (reader_->size() > 0 && bitRate_ > 0)
        audio_.durationMs = (reader_->size() - start_) * 8000 / bitRate_;
    return true;
}

int32_t AdifSource::read(MediaFrame& frame) {
    frame.data.resize(2048); // the decoder keeps at most 8,200 bytes over
    const int32_t count = reader_->readAt(position_, frame.data.data(), int32_t(frame.data.size()));
    if (count <= 0)
        return count == 0 ? source_result::ended : source_result::cannotOpen;
    frame.data.resize(size_t(count));
    frame.kind = MediaFrame::Kind::audio;
    frame.firstByteOffset = 0;
    // Taken before position_ moves on, so it is the time of the piece's first byte. Without a bit
    // rate every piece has time 0.
    frame.timeMs = bitRate_ > 0 ? (position_ - start_) * 8000 / bitRate_ : 0;
    frame.firstSample = frame.timeMs * audio_.format.sampleRate / 1000;
    position_ += count;
    return 0;
}

int32_t AdifSource::seek(int64_t) {
    position_ = start_;
    return 0;
}

} // namespace tonvale
