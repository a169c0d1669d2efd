#pragma once

#include <filesystem>
#include <fstream>
#include <string>
#include <sys/types.h>
#include <vector>

// A process and all that it started, such as a client with its page engine's.
inline std::vector<pid_t> processTree(pid_t root) {
    std::vector<pid_t> tree{root};
    for (size_t i = 0; i < tree.size(); ++i) {
        std::error_code gone;
        const std::string threads = "/proc/" + std::to_string(tree[i]) + "/task";
        for (const auto& thread : std::filesystem::directory_iterator(threads, gone)) {
            std::ifstream children(thread.path() / "children");
            for (pid_t child = 0; children >> child;)
                tree.push_back(child);
        }
    }
    return tree;
}
