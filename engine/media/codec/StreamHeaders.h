#pragma once

#include <cstdint>

// Codec headers: what a container parser knows of its audio stream and its
// decoder needs before the first frame. Handed over as codec_param::codecHeader;
// decoders copy what they keep. AAC takes a KWBuffer holding an ADIF header or
// an AudioSpecificConfig; MP3 and DTS need none.
namespace tonvale {

// Units: one ALAC packet.
struct KWAlacHeader {
    const uint8_t* cookie = nullptr;
    uint64_t cookieSize = 0;
    double sampleRate = 0;
    uint32_t formatId = 0;
    uint32_t formatFlags = 0;
    uint32_t bytesPerPacket = 0;
    uint32_t framesPerPacket = 0;
    uint32_t bytesPerFrame = 0;
    uint32_t channelsPerFrame = 0;
    uint32_t bitsPerChannel = 0;
    uint32_t reserved = 0;
};

// Units: one frame as stored in a file, frame-type byte first.
struct KWAmrHeader {
    uint32_t channels = 1;
    uint32_t sampleRate = 8000;
    uint32_t bitsPerSample = 16;
    uint32_t samplesPerFrame = 160;
};

// Units: one APE frame; KWBuffer::firstByteOffset says where it starts (0 to 3)
// within the 32-bit word that holds its first byte.
struct KWApeHeader {
    uint16_t fileVersion = 0;
    uint16_t compressionLevel = 0;
    uint16_t formatFlags = 0;
    uint32_t totalFrames = 0;
    uint32_t blocksPerFrame = 0;
    uint32_t finalFrameBlocks = 0;
    uint64_t totalSamples = 0;
    uint32_t bitsPerSample = 0;
    uint32_t channels = 0;
    uint32_t sampleRate = 0;
};

// Units: one FLAC frame.
struct KWFlacHeader {
    uint32_t minBlockSize = 0;
    uint32_t maxBlockSize = 0;
    uint32_t minFrameSize = 0;
    uint32_t maxFrameSize = 0;
    uint32_t sampleRate = 0;
    uint32_t channels = 0;
    uint32_t bitsPerSample = 0;
    uint64_t totalSamples = 0;
};

// Units: one whole ASF data packet.
struct KWWmaHeader {
    uint32_t packetSize = 0;
    uint32_t streamNumber = 0;
    uint32_t formatTag = 0;
    uint32_t channels = 0;
    uint32_t sampleRate = 0;
    uint32_t bitRate = 0; // bits per second
    uint32_t blockAlign = 0;
    uint32_t bitsPerSample = 0;
    uint32_t version = 0;
    uint32_t channelMask = 0;
    uint32_t encoderOptions = 0;
    uint32_t advancedOptions = 0;
    uint32_t advancedOptions2 = 0;
};

} // namespace tonvale
