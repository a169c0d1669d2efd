#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// Files that are stored encrypted: AES-256 in CBC mode with PKCS #7 padding and
// a zero initialisation vector, under a key made from the file's own name (its
// first 32 bytes, filled up with zeros).
namespace FileCipher {

QByteArray encipher(const QByteArray& data, const QString& fileName);
std::optional<QByteArray> decipher(const QByteArray& data, const QString& fileName); // none for damaged data

} // namespace FileCipher
