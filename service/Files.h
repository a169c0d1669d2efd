#pragma once

#include <optional>
#include <string>

namespace service {

struct File {
    std::string content;
    std::string type; // media type
};

// A file of the site ("app") or a generated song ("audio"); nothing for a path
// that doesn't exist or leaves its folder.
std::optional<File> readFile(const std::string& folder, const std::string& path);

// Of a generated song; 0: there is none.
size_t audioSize(const std::string& name);

} // namespace service
