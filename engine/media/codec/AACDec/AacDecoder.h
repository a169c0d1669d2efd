#pragma once

#include "Adts.h"
#include "AudioDecoder.h"
#include "FrameDecoder.h"
#include "InputBuffer.h"
#include "Latm.h"

namespace tonvale::aac {

// How the raw data blocks are wrapped. The values are those of param::streamForm.
enum class StreamForm : uint32_t { raw = 0, adts = 1, adif = 2, latm = 3, loas = 4 };

// Parameters beside those that every decoder shares (codec_param); all are uint32_t.
namespace param {
inline constexpr uint32_t profile = 0x2020001; // MPEG-4 audio object type
inline constexpr uint32_t streamForm = 0x2020002;
inline constexpr uint32_t outputMode = 0x2020003;          // OutputMode; also sets the selection
inline constexpr uint32_t channelSelection = 0x2020006;    // position bits, set only
inline constexpr uint32_t channelMode = 0x2020007;         // ChannelMode, get only
inline constexpr uint32_t reserved = 0x2020008;            // get only, writes nothing
inline constexpr uint32_t sbrOff = 0x202000B;              // set only
inline constexpr uint32_t parametricStereoOff = 0x202000C; // set only
} // namespace param

enum class ChannelMode : uint32_t { stereo = 0, dualOrProgram = 2, mono = 3, many = 0x7F000001 };

// AAC in all its wrappings behind the codec table: one frame a call.
class AacDecoder final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override;
    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override;
    int32_t setParam(uint32_t id, const void* value) override;
    int32_t getParam(uint32_t id, void* value) override;

private:
    // A transport frame that is being read, block by block.
    struct Packet {
        size_t bytes = 0;
        size_t position = 0; // bits, of the next raw data block
        int blocksLeft = 0;
        bool checksums = false; // one after each block
    };

    [[nodiscard]] int32_t decodeNext();
    [[nodiscard]] int32_t openPacket();
    [[nodiscard]] int32_t openRaw();
    [[nodiscard]] int32_t openAdts();
    [[nodiscard]] int32_t openAdif();
    [[nodiscard]] int32_t takeAdifHeader(BitReader& reader);
    [[nodiscard]] int32_t openLatm();
    [[nodiscard]] int32_t openLoas();
    [[nodiscard]] int32_t decodeBlock();
    [[nodiscard]] int32_t checkStream() const;
    [[nodiscard]] int32_t readCodecHeader(const KWBuffer& header);
    void flush();

    StreamParameters stream_;
    StreamForm form_ = StreamForm::raw;
    FrameOptions options_;
    ChannelMode channelMode_ = ChannelMode::stereo;

    InputBuffer input_;
    Packet packet_;
    AdtsSync adts_;
    int ssrHeaders_ = 0;
    int adtsInRawForm_ = 0;
    LatmReader latm_;

    FrameDecoder frames_;
    FrameDecoder::Sound sound_; // of the last frame
    bool pending_ = false;      // `sound_` hasn't been fetched yet
    bool anyDecoded_ = false;   // since creation
    bool anyDelivered_ = false; // since creation or flush
    bool discardNext_ = false;  // it only primes the overlap after a flush
};

} // namespace tonvale::aac
