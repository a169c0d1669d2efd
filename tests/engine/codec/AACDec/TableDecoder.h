#pragma once

#include "BlockWriter.h"
#include "CodecGetters.h"

#include <string>

namespace tonvale::test {

// The decoder as the player drives it: through the codec table.
class TableDecoder {
public:
    struct Output {
        int32_t result = 0;
        std::vector<int16_t> samples;
        KWAudioFormat format;
    };

    explicit TableDecoder(uint32_t streamForm);
    ~TableDecoder() { api.Uninit(handle); }
    TableDecoder(const TableDecoder&) = delete;

    int32_t set(uint32_t id, uint32_t value) { return api.SetParam(handle, id, &value); }
    uint32_t get(uint32_t id);
    int32_t setHeader(Bytes header);

    // The bytes are kept until the next call.
    void give(Bytes bytes);
    Output take(int32_t capacity = 1 << 16);

    // All sound of the inputs; throws on any failure.
    std::vector<int16_t> decode(const std::vector<Bytes>& inputs);

    KWAudioCodecAPI api;
    void* handle = nullptr;

private:
    Bytes input;
};

// What the packaged decoder makes of a file, as 16-bit samples.
std::vector<int16_t> packagedDecoder(const std::string& path);

struct Difference {
    double rms = 0;
    int largest = 0;
    bool sameLength = false;
};
Difference compare(const std::vector<int16_t>& a, const std::vector<int16_t>& b);

Bytes readBytes(const std::string& path);

} // namespace tonvale::test
