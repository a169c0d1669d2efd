#pragma once

#include <cstdint>

namespace tonvale {

// An event of a player, handed to its delegate on the main thread.
struct KWMsgObject {
    int32_t iMsg = 0;    // one of player_message
    int32_t iError0 = 0; // error: the engine's code; speed: kilobytes per second
    int32_t iError = 0;  // error: the HTTP status, 0 when there was none
};

namespace player_message {
inline constexpr int32_t prepared = 1;
inline constexpr int32_t playing = 2;
inline constexpr int32_t completed = 3; // its very end is still to be heard
inline constexpr int32_t paused = 4;
inline constexpr int32_t stopped = 5;
inline constexpr int32_t error = 6;
inline constexpr int32_t stoppedByError = 9;
inline constexpr int32_t seekDone = 11;
inline constexpr int32_t bufferingStarted = 16;
inline constexpr int32_t httpHeader = 20;
inline constexpr int32_t streamCached = 23;
inline constexpr int32_t downloadSpeed = 106;
} // namespace player_message

// The one among the engine's codes that isn't the song's fault: there is no sound device.
inline constexpr int32_t noSoundDevice = -98;

} // namespace tonvale
