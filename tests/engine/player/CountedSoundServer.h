#pragma once

#include "Frames.h"

#include <chrono>
#include <functional>

// Stands in for the sound server and its library in the programs that it is linked with. Its time
// is counted, not waited for: it passes in steps, and only while all other threads sleep. So the
// machine may be as busy as it likes, the same is heard every time.
namespace test::soundServer {

constexpr std::chrono::milliseconds step(20);

void settle(); // waits until all other threads sleep; for the test's own thread only
void pass(std::chrono::microseconds time);

extern std::vector<StereoFrame> heard; // at 44,100 Hz, with all silence
extern std::function<void()> onStep;   // on the main loop's thread
extern std::chrono::seconds clockSetBy;
extern std::chrono::microseconds deviceDelay;
extern bool misleads; // as after a stall: all seems to have been heard
extern bool isCutOff; // as while this process stands still: it hears nothing of the server

} // namespace test::soundServer
