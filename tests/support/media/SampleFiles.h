#pragma once

#include <filesystem>
#include <string>

namespace test {

// A folder of this process's own, removed at its end.
const std::filesystem::path& scratchFolder();

// Runs ffmpeg once for each name and gives the file's path; asked for again, a
// name stands for the file made first, whatever the arguments. The sound is
// stereo at 44,100 Hz and differs at every moment; `seconds` long. `arguments`
// stand before the name and choose encoder and options.
std::string soundFile(const std::string& name, const std::string& arguments = "", double seconds = 10);

std::string readFile(const std::filesystem::path& path);
void writeFile(const std::filesystem::path& path, const std::string& bytes);

} // namespace test
