#include "StreamDescription.h"

#include "ByteOrder.h"

#include <algorithm>
#include <cstring>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace tonvale {
namespace {

KWFlacHeader flacHeader(const uint8_t* info) {
    KWFlacHeader header;
    header.minBlockSize = bigEndian(info, 2);
    header.maxBlockSize = bigEndian(info + 2, 2);
    header.minFrameSize = bigEndian(info + 4, 3);
    header.maxFrameSize = bigEndian(info + 7, 3);
    // 20 bits of rate, 3 of channels - 1, 5 of depth - 1, 36 of length
    const uint64_t packed = uint64_t(bigEndian(info + 10, 4)) << 32 | bigEndian(info + 14, 4);
    header.sampleRate = uint32_t(packed >> 44);
    header.channels = uint32_t(packed >> 41 & 7) + 1;
    header.bitsPerSample = uint32_t(packed >> 36 & 31) + 1;
    header.totalSamples = packed & 0xfffffffff;
    return header;
}

KWAlacHeader alacHeader(const std::vector<uint8_t>& cookie) {
    KWAlacHeader header;
    header.formatId = bigEndian(reinterpret_cast<const uint8_t*>("alac"), 4);
    header.framesPerPacket = bigEndian(cookie.data(), 4);
    header.bitsPerChannel = cookie[5];
    header.channelsPerFrame = cookie[9];
    header.sampleRate = bigEndian(cookie.data() + 20, 4);
    // The format's own numbers for the depth of the source: 16, 20, 24, 32 bits.
    header.formatFlags = header.bitsPerChannel == 16   ? 1
                         : header.bitsPerChannel == 20 ? 2
                         : header.bitsPerChannel == 24 ? 3
                                                       : 4;
    return header;
}

// The demuxer keeps the file's frame table as its seek index.
KWApeHeader apeHeader(const AVStream& stream) {
    const AVCodecParameters& codec = *stream.codecpar;
    auto* indexed = const_cast<AVStream*>(&stream);
    KWApeHeader header;
    header.fileVersion = uint16_t(littleEndian(codec.extradata, 2));
    header.compressionLevel = uint16_t(littleEndian(codec.extradata + 2, 2));
    header.formatFlags = uint16_t(littleEndian(codec.extradata + 4, 2));
    header.totalSamples = uint64_t(stream.duration);
    header.totalFrames = uint32_t(avformat_index_get_entries_count(indexed));
    const AVIndexEntry* second = avformat_index_get_entry(indexed, 1);
    header.blocksPerFrame = uint32_t(second ? second->timestamp : stream.duration);
    header.finalFrameBlocks =
        uint32_t(stream.duration - int64_t(header.totalFrames - 1) * header.blocksPerFrame);
    header.bitsPerSample = uint32_t(codec.bits_per_coded_sample);
    header.channels = uint32_t(codec.ch_layout.nb_channels);
    header.sampleRate = uint32_t(codec.sample_rate);
    return header;
}

} // namespace

AudioStream describeStream(const AVStream& stream) {
    const AVCodecParameters& codec = *stream.codecpar;
    const std::vector<uint8_t> extra(codec.extradata, codec.extradata + codec.extradata_size);
    AudioStream audio;
    audio.format = {uint32_t(codec.sample_rate), uint32_t(codec.ch_layout.nb_channels), 16};

    switch (codec.codec_id) {
    case AV_CODEC_ID_MP1:
    case AV_CODEC_ID_MP2:
    case AV_CODEC_ID_MP3:
        audio.codec = audio_codec::mp3;
        break;
    case AV_CODEC_ID_AAC:
        audio.codec = audio_codec::aac;
        audio.subtype = extra.empty() ? fourCC("ADTS") : fourCC("RAW ");
        if (!extra.empty())
            audio.header = extra;
        break;
    case AV_CODEC_ID_AAC_LATM:
        audio.codec = audio_codec::aac;
        audio.subtype = fourCC("LOAS");
        break;
    case AV_CODEC_ID_ALAC:
        // Behind the 12-byte head of its box stands the 24-byte cookie, sometimes with a channel layout.
        if (extra.size() >= 36) {
            audio.codec = audio_codec::alac;
            audio.cookie.assign(extra.begin() + 12, extra.end());
            audio.header = alacHeader(audio.cookie);
            audio.format.bitsPerSample = audio.cookie[5];
        }
        break;
    case AV_CODEC_ID_AMR_NB:
        audio.codec = audio_codec::amr;
        audio.header = KWAmrHeader{};
        break;
    case AV_CODEC_ID_APE:
        if (extra.size() >= 6 && stream.duration > 0 &&
            avformat_index_get_entries_count(const_cast<AVStream*>(&stream)) > 0) {
            audio.codec = audio_codec::ape;
            audio.header = apeHeader(stream);
        }
        break;
    case AV_CODEC_ID_DTS:
        audio.codec = audio_codec::dts;
        audio.format.channels = std::min(audio.format.channels, 2u);
        break;
    case AV_CODEC_ID_FLAC:
        if (extra.size() >= 34) {
            const KWFlacHeader header = flacHeader(extra.data());
            audio.codec = audio_codec::flac;
            audio.header = header;
            audio.format.bitsPerSample = header.bitsPerSample;
        }
        break;
    case AV_CODEC_ID_PCM_U8:
    case AV_CODEC_ID_PCM_S16LE:
        audio.codec = audio_codec::pcm;
        break;
    case AV_CODEC_ID_PCM_S24LE:
    case AV_CODEC_ID_PCM_S32LE:
        audio.codec = audio_codec::pcm;
        audio.format.bitsPerSample = 24;
        break;
    case AV_CODEC_ID_PCM_F32LE:
    case AV_CODEC_ID_PCM_F64LE:
        audio.codec = audio_codec::pcm;
        audio.format.bitsPerSample = 32;
        audio.floatSamples = true;
        break;
    default:
        break;
    }
    return audio;
}

void convertPacket(const AVStream& stream, const uint8_t* data, size_t size, MediaFrame& frame) {
    std::vector<uint8_t>& out = frame.data;
    frame.firstByteOffset = 0;
    switch (stream.codecpar->codec_id) {
    case AV_CODEC_ID_PCM_U8:
        out.resize(size * 2);
        for (size_t i = 0; i < size; ++i) {
            out[2 * i] = 0;
            out[2 * i + 1] = data[i] ^ 0x80;
        }
        break;
    case AV_CODEC_ID_PCM_S32LE: // its upper 24 bits
        out.resize(size / 4 * 3);
        for (size_t i = 0; i < size / 4; ++i)
            std::memcpy(&out[3 * i], data + 4 * i + 1, 3);
        break;
    case AV_CODEC_ID_PCM_F64LE:
        out.resize(size / 8 * 4);
        for (size_t i = 0; i < size / 8; ++i) {
            double wide;
            std::memcpy(&wide, data + 8 * i, 8);
            const auto sample = float(wide);
            std::memcpy(&out[4 * i], &sample, 4);
        }
        break;
    case AV_CODEC_ID_APE:
        // The demuxer puts the block count and the first byte's place in its word in front.
        if (size >= 8) {
            frame.firstByteOffset = int32_t(littleEndian(data + 4, 4));
            out.assign(data + 8, data + size);
            break;
        }
        [[fallthrough]];
    default:
        out.assign(data, data + size);
    }
}

double lowestByteRate(const AVStream& stream) {
    const AVCodecParameters& codec = *stream.codecpar;
    switch (codec.codec_id) {
    case AV_CODEC_ID_MP1:
    case AV_CODEC_ID_MP2:
    case AV_CODEC_ID_MP3:
        return 1000; // 8 kbit/s
    case AV_CODEC_ID_AMR_NB:
        return 50; // a frame of silence is one byte
    default:
        return double(codec.sample_rate) * codec.ch_layout.nb_channels *
               av_get_exact_bits_per_sample(codec.codec_id) / 8;
    }
}

int32_t runUpFrames(uint32_t codec) {
    switch (codec) {
    case audio_codec::mp3:
        return 12; // the bit reservoir reaches up to 511 bytes back: 11 frames at the lowest rate, and one
                   // overlaps
    case audio_codec::aac:
        return 32; // filter banks overlap by 3; band replication tells its levels whole only twice a second
    case audio_codec::amr:
        return 10; // 200 ms, after which the predictor has forgotten where it came from
    case audio_codec::dts:
        return 2;
    default:
        return 0;
    }
}

} // namespace tonvale
