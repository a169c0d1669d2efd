#pragma once

#include <QByteArray>

#include <optional>

// AES with PKCS#7 padding; the key's length (16 or 32 bytes) chooses the
// variant. Nothing when the input cannot be deciphered.
namespace aes {

QByteArray encryptCbc(const QByteArray& plain, const QByteArray& key, const QByteArray& vector);
std::optional<QByteArray> decryptCbc(const QByteArray& cipher, const QByteArray& key,
                                     const QByteArray& vector);
QByteArray encryptEcb(const QByteArray& plain, const QByteArray& key);
std::optional<QByteArray> decryptEcb(const QByteArray& cipher, const QByteArray& key);

} // namespace aes
