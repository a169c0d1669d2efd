#pragma once

#include <cstdint>

namespace tonvale {

// Random access to the bytes of a file or a stream. One thread reads.
class DataReader {
public:
    static constexpr int32_t failed = -1;

    virtual ~DataReader() = default;
    // Bytes read: fewer than asked are no end, 0 is. `failed` when they can't be had.
    [[nodiscard]] virtual int32_t readAt(int64_t position, uint8_t* target, int32_t size) = 0;
    virtual int64_t size() const = 0; // -1: unknown
    virtual int32_t httpStatus() const { return 0; }
    virtual bool isLocal() const { return true; } // reading anywhere costs next to nothing
    // How far before the place of its next jumps the one who reads will look about.
    virtual void setLead(int32_t /*bytes*/) {}
    virtual bool canSeek() const { return true; } // false: each read goes on where the last one ended
};

// Reads on until `size` bytes, the end or a failure; the bytes had.
[[nodiscard]] int32_t readFully(DataReader& reader, int64_t position, uint8_t* target, int32_t size);

} // namespace tonvale
