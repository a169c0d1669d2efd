#include "AudioPluginManager.h"

#include "CodecGetters.h"
#include "PcmPassThrough.h"

#include <algorithm>
#include <type_traits>

namespace tonvale {
namespace {

constexpr int32_t decoderInitFailed = -24;
constexpr int32_t noPlugin = -27;
constexpr int32_t unknownCodec = -28;

struct Plugin {
    uint32_t codec;
    int32_t (*getter)(KWAudioCodecAPI*);
};

constexpr Plugin plugins[] = {
    {audio_codec::pcm, kwGetPCMPassThroughAPI}, {audio_codec::mp3, kwGetMP3DecAPI},
    {audio_codec::aac, kwGetAACDecAPI},         {audio_codec::alac, kwGetALACDecAPI},
    {audio_codec::amr, kwGetAMRDecAPI},         {audio_codec::ape, kwGetAPEDecAPI},
    {audio_codec::dts, kwGetDTSDecAPI},         {audio_codec::flac, kwGetFLACDecAPI},
    {audio_codec::wma, kwGetWMADecAPI},
};

} // namespace

int32_t CKWAudioPluginManager::initPlugin(const AudioStream& stream) {
    uninitPlugin();
    const auto* plugin = std::ranges::find(plugins, stream.codec, &Plugin::codec);
    if (plugin == std::end(plugins))
        return unknownCodec;
    plugin->getter(&table_);
    if (table_.Init(&handle_) != codec_result::ok || !handle_) {
        uninitPlugin();
        return decoderInitFailed;
    }
    return setHeader(stream);
}

int32_t CKWAudioPluginManager::setHeader(const AudioStream& stream) {
    return std::visit(
        [&](const auto& header) -> int32_t {
            using Header = std::decay_t<decltype(header)>;
            if constexpr (std::is_same_v<Header, std::monostate>) {
                return codec_result::ok;
            } else if constexpr (std::is_same_v<Header, std::vector<uint8_t>>) {
                KWBuffer bytes;
                bytes.data = const_cast<uint8_t*>(header.data()); // decoders only read it
                bytes.size = int32_t(header.size());
                return setParam(codec_param::codecHeader, &bytes);
            } else if constexpr (std::is_same_v<Header, KWAlacHeader>) {
                const KWAlacHeader whole = withCookie(header, stream);
                return setParam(codec_param::codecHeader, &whole);
            } else {
                return setParam(codec_param::codecHeader, &header);
            }
        },
        stream.header);
}

int32_t CKWAudioPluginManager::resetPlugin() {
    const int32_t flag = 1;
    return setParam(codec_param::flush, &flag);
}

void CKWAudioPluginManager::uninitPlugin() {
    if (handle_)
        table_.Uninit(handle_);
    handle_ = nullptr;
    table_ = {};
}

int32_t CKWAudioPluginManager::setInputData(KWBuffer& input) {
    return handle_ ? table_.SetInputData(handle_, &input) : noPlugin;
}

int32_t CKWAudioPluginManager::getOutputData(KWBuffer& output, KWAudioFormat& format) {
    return handle_ ? table_.GetOutputData(handle_, &output, &format) : noPlugin;
}

int32_t CKWAudioPluginManager::setParam(uint32_t id, const void* value) {
    return handle_ ? table_.SetParam(handle_, id, value) : noPlugin;
}

int32_t CKWAudioPluginManager::getParam(uint32_t id, void* value) {
    return handle_ ? table_.GetParam(handle_, id, value) : noPlugin;
}

} // namespace tonvale
