#pragma once

#include "Frames.h"

#include <sys/types.h>

namespace test {

// Writes down what the sound server's null sink "test" plays, at 44,100 Hz.
class Recorder {
public:
    Recorder();
    std::vector<StereoFrame> finish();

private:
    std::string file_;
    pid_t process_ = 0;
};

} // namespace test
