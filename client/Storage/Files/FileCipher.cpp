/*
 * Enciphers and deciphers whole files in memory with AES in CBC mode, under a key made from the
 * file name. Both directions share transform(), so a file can be read back only under the name it
 * was written with.
 */
#include "FileCipher.h"

#include <cryptopp/aes.h>
#include <cryptopp/filters.h>
#include <cryptopp/modes.h>

namespace {

constexpr int keySize = 32;
constexpr uchar zeroVector[16] = {};

template <class Mode>
std::string transform(const QByteArray& data, const QString& fileName) {
    const QByteArray key = fileName.toUtf8().left(keySize).leftJustified(keySize, '\0');
    Mode mode(reinterpret_cast<const uchar*>(key.constData()), keySize, zeroVector);
    std::string result;
    // The true flag pushes all data through within the constructor, so result is complete on the
    // next line. Padding always adds bytes: 10 become 16, and 16 become 32.
    const CryptoPP::StringSource run(
        reinterpret_cast<const uchar*>(data.constData()), data.size(), true,
        new CryptoPP::StreamTransformationFilter(mode, new CryptoPP::StringSink(result)));
    return result;
}

} // namespace

QByteArray FileCipher::encipher(const QByteArray& data, const QString& fileName) {
    return QByteArray::fromStdString(
        transform<CryptoPP::CBC_Mode<CryptoPP::AES>::Encryption>(data, fileName));
}

std::optional<QByteArray> FileCipher::decipher(const QByteArray& data, const QString& fileName) {
    // Data whose length is not a multiple of 16 ends in the catch as well.
    try {
        return QByteArray::fromStdString(
            transform<CryptoPP::CBC_Mode<CryptoPP::AES>::Decryption>(data, fileName));
    } catch (const CryptoPP::Exception&) { // the padding is wrong
        return {};
    }
}
