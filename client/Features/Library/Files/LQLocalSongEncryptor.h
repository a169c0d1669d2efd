#pragma once

#include <QString>

// Songs in the engine's scrambled form, which it plays but other programs don't.
// From any thread; takes as long as reading and writing the file.
namespace LQLocalSongEncryptor {

bool isEncrypted(const QString& path);
// Whether the file is scrambled afterwards. If not, it is as it was.
[[nodiscard]] bool encryptFileWithPath(const QString& path);

} // namespace LQLocalSongEncryptor
