#pragma once

#include <cstdint>

// Results beside those that every decoder shares (codec_result).
namespace tonvale::aac::result {

inline constexpr int32_t unsupported = static_cast<int32_t>(0x82020011); // profile, LOAS or LATM form
inline constexpr int32_t syntaxError = static_cast<int32_t>(0x82020013);
inline constexpr int32_t sbrError = static_cast<int32_t>(0x82020014);
inline constexpr int32_t sbrUnavailable = static_cast<int32_t>(0x82020015);
inline constexpr int32_t badChannelCount = static_cast<int32_t>(0x82020027);
inline constexpr int32_t badSampleRate = static_cast<int32_t>(0x82020028);

} // namespace tonvale::aac::result
