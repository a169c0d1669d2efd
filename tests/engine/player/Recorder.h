#pragma once

#include <array>
#include <string>
#include <sys/types.h>
#include <vector>

namespace test {

using StereoFrame = std::array<int16_t, 2>;

std::vector<StereoFrame> framesOf(const std::string& bytes, size_t start = 0);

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
