/*
 * Reads files for the service from two folders and tells their media types by extension. A path
 * that leads out of its folder, or to something other than a regular file, gives no result.
 */
#include "Files.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

namespace fs = std::filesystem;

namespace service {

namespace {

std::string mediaType(const fs::path& path) {
    // Never destroyed: a request may still be answered while the program ends.
    static const auto& types =
        *new std::map<std::string, std::string>{{".html", "text/html; charset=utf-8"},
                                                {".js", "text/javascript; charset=utf-8"},
                                                {".css", "text/css; charset=utf-8"},
                                                {".svg", "image/svg+xml"},
                                                {".json", "application/json"},
                                                {".mp3", "audio/mpeg"},
                                                {".flac", "audio/flac"},
                                                {".wav", "audio/wav"}};
    // The extension counts with its dot and its case: .MP3 isn't found and falls back to the
    // general type.
    const auto type = types.find(path.extension());
    return type == types.end() ? "application/octet-stream" : type->second;
}

} // namespace

std::optional<File> readFile(const std::string& folder, const std::string& path) {
    const fs::path root = folder == "app" ? SITE_FOLDER : AUDIO_FOLDER;
    // Links and .. are resolved before the comparison: the path ../x is still ../x as seen from
    // the root, and so is refused.
    const auto file = fs::weakly_canonical(root / path);
    if (file.lexically_relative(fs::canonical(root)).native().starts_with("..") || !fs::is_regular_file(file))
        return std::nullopt;
    std::ostringstream content;
    content << std::ifstream(file, std::ios::binary).rdbuf();
    return File{std::move(content).str(), mediaType(file)};
}

size_t audioSize(const std::string& name) {
    // With an error code file_size() doesn't throw. A missing file gives 0, just as an empty one
    // does.
    std::error_code missing;
    const auto size = fs::file_size(fs::path(AUDIO_FOLDER) / name, missing);
    return missing ? 0 : size;
}

} // namespace service
