#pragma once

#include <filesystem>
#include <system_error>

// Replaces `target`, with the source's permissions. Without an error the copy is whole, also
// when the disk fills and gets room again meanwhile: std::filesystem::copy_file() then leaves
// a part and reports success. Not forced to the disk. An error may leave a part behind.
[[nodiscard]] std::error_code copyFile(const std::filesystem::path& source,
                                       const std::filesystem::path& target);
