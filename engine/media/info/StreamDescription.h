#pragma once

#include "MediaSource.h"

struct AVStream;

namespace tonvale {

// Codec, codec header and format as our decoders want them; `codec` stays 0
// when none of them takes the stream.
[[nodiscard]] AudioStream describeStream(const AVStream& stream);

// Brings one packet's bytes into the form of the decoder's input unit.
void convertPacket(const AVStream& stream, const uint8_t* data, size_t size, MediaFrame& frame);

// The fewest bytes a second that the stream's codec can come down to; 0 where
// silence takes next to nothing.
[[nodiscard]] double lowestByteRate(const AVStream& stream);

// Frames that a decoder needs before the wanted one to sound as if it had read through.
[[nodiscard]] int32_t runUpFrames(uint32_t codec);

} // namespace tonvale
