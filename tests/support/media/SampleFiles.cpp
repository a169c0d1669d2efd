/*
 * Makes sound files with ffmpeg in a temporary folder and reads and writes whole files as strings.
 * The folder is made at the first call that needs it and is shared from then on.
 */
#include "SampleFiles.h"

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace test {

const std::filesystem::path& scratchFolder() {
    struct Folder {
        std::filesystem::path path;
        Folder() {
            std::string pattern = (std::filesystem::temp_directory_path() / "tonvale-test-XXXXXX").string();
            // mkdtemp() replaces the X's in place, so the string afterwards holds the real path.
            if (!mkdtemp(pattern.data()))
                throw std::runtime_error("no temporary folder");
            path = pattern;
        }
        ~Folder() {
            std::error_code ignored;
            std::filesystem::remove_all(path, ignored);
        }
    };
    static const Folder folder;
    return folder.path;
}

std::string soundFile(const std::string& name, const std::string& arguments, double seconds) {
    const std::filesystem::path path = scratchFolder() / name;
    if (!std::filesystem::exists(path)) {
        std::ostringstream command;
        // The left tone's phase, (300 + 40t) * t turns, rises at 300 + 80t Hz: 300 Hz at the
        // start, 1100 Hz after 10 seconds.
        command << "ffmpeg -v error -nostdin -y -f lavfi -i "
                   "'aevalsrc=0.4*sin((300+40*t)*2*PI*t)|0.3*sin((700+25*t)*2*PI*t)"
                << ":s=44100:d=" << seconds << "' " << arguments << " '" << path.string() << "'";
        if (std::system(command.str().c_str()) != 0)
            throw std::runtime_error("ffmpeg could not make " + name);
    }
    return path.string();
}

std::string readFile(const std::filesystem::path& path) {
    std::ostringstream bytes;
    // A file that can't be opened gives an empty string, not an exception.
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

void writeFile(const std::filesystem::path& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}

} // namespace test
