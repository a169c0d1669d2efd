#pragma once

#include "KWAudioCodecAPI.h"

#include <new>

namespace tonvale {

// What a decoder implements; fillCodecTable() puts it behind the codec table.
// The table's checks are made there: handles, buffers and data are never null
// here and sizes never negative.
class AudioDecoder {
public:
    virtual ~AudioDecoder() = default;
    virtual int32_t setInputData(const KWBuffer& input) = 0;
    virtual int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) = 0;
    virtual int32_t setParam(uint32_t id, const void* value) = 0;
    virtual int32_t getParam(uint32_t id, void* value) {
        if (id != codec_param::format)
            return codec_result::badArgument;
        *static_cast<KWAudioFormat*>(value) = format_;
        return codec_result::ok;
    }

protected:
    KWAudioFormat format_{0, 0, 16}; // of the sound that comes out
};

namespace detail {

// Out of memory is the only exception a decoder may meet; no caller sees one.
template <class Call>
int32_t guarded(Call call) noexcept {
    try {
        return call();
    } catch (const std::bad_alloc&) {
        return codec_result::outOfMemory;
    }
}

} // namespace detail

template <class Decoder>
int32_t fillCodecTable(KWAudioCodecAPI* table) {
    using namespace codec_result;
    if (!table)
        return badArgument;
    table->Init = [](void** handle) {
        if (!handle)
            return badArgument;
        *handle = nullptr;
        return detail::guarded([&] {
            *handle = static_cast<AudioDecoder*>(new Decoder);
            return ok;
        });
    };
    table->SetInputData = [](void* handle, KWBuffer* input) {
        if (!handle || !input || input->size < 0 || (!input->data && input->size > 0))
            return badArgument;
        return detail::guarded([&] { return static_cast<AudioDecoder*>(handle)->setInputData(*input); });
    };
    table->GetOutputData = [](void* handle, KWBuffer* output, KWAudioFormat* format) {
        if (!handle || !output || !output->data || output->size < 0)
            return badArgument;
        return detail::guarded(
            [&] { return static_cast<AudioDecoder*>(handle)->getOutputData(*output, format); });
    };
    table->SetParam = [](void* handle, uint32_t id, const void* value) {
        if (!handle || !value)
            return badArgument;
        return detail::guarded([&] { return static_cast<AudioDecoder*>(handle)->setParam(id, value); });
    };
    table->GetParam = [](void* handle, uint32_t id, void* value) {
        if (!handle || !value)
            return badArgument;
        return detail::guarded([&] { return static_cast<AudioDecoder*>(handle)->getParam(id, value); });
    };
    table->Uninit = [](void* handle) {
        if (!handle)
            return badArgument;
        delete static_cast<AudioDecoder*>(handle);
        return ok;
    };
    return ok;
}

} // namespace tonvale
