#pragma once

#include <filesystem>
#include <system_error>

// Replaces `target`, with the source's permissions. Without an error the copy is whole, also
// when the disk fills and gets room again meanwhile: std::filesystem::copy_file() then leaves
// a part and reports success. An error may leave a part behind.
enum class CopyEnd {
    Written,
    OnDisk // outlives a power cut: for a source that goes next. Ten times as long with small files
};
[[nodiscard]] std::error_code copyFile(const std::filesystem::path& source,
                                       const std::filesystem::path& target, CopyEnd end = CopyEnd::Written);

// A file's content or a folder's names outlive a power cut after it.
std::error_code flushToDisk(const std::filesystem::path& path);
