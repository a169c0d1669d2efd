/*
 * Makes the key from the file name in both directions, so a file has to be deciphered under the
 * name it was enciphered with.
 */
#include "FileCipher.h"

#include "platform/Aes.h"

namespace {

const QByteArray zeroVector(16, '\0');

QByteArray keyFor(const QString& fileName) {
    constexpr int keySize = 32;
    // Counts UTF-8 bytes, not characters: "ab" gives 2 bytes and 30 zeros.
    return fileName.toUtf8().left(keySize).leftJustified(keySize, '\0');
}

} // namespace

QByteArray FileCipher::encipher(const QByteArray& data, const QString& fileName) {
    return aes::encryptCbc(data, keyFor(fileName), zeroVector);
}

std::optional<QByteArray> FileCipher::decipher(const QByteArray& data, const QString& fileName) {
    return aes::decryptCbc(data, keyFor(fileName), zeroVector);
}
