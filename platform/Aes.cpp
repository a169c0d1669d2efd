/*
 * Encrypts and decrypts byte arrays with AES in CBC or ECB mode through Crypto++. Each call builds
 * its own cipher object, so calls share no state, and both directions go through run(). Decryption
 * takes the way over tryRun(), which turns the library's exceptions during the run into an empty
 * result.
 */
#include "Aes.h"

#include <cryptopp/aes.h>
#include <cryptopp/filters.h>
#include <cryptopp/modes.h>

namespace aes {
namespace {

const CryptoPP::byte* bytes(const QByteArray& data) {
    return reinterpret_cast<const CryptoPP::byte*>(data.constData());
}

QByteArray run(CryptoPP::StreamTransformation& cipher, const QByteArray& input) {
    std::string output;
    // The source owns the filter and the sink and deletes them. True pumps the whole input at
    // once; padding turns 16 plain bytes into 32.
    CryptoPP::StringSource(
        bytes(input), size_t(input.size()), true,
        new CryptoPP::StreamTransformationFilter(cipher, new CryptoPP::StringSink(output)));
    return QByteArray::fromStdString(output);
}

std::optional<QByteArray> tryRun(CryptoPP::StreamTransformation& cipher, const QByteArray& input) {
    try {
        return run(cipher, input);
    } catch (const CryptoPP::Exception&) {
        return std::nullopt;
    }
}

} // namespace

QByteArray encryptCbc(const QByteArray& plain, const QByteArray& key, const QByteArray& vector) {
    // The vector is passed without a length: the cipher reads one block, so it must hold 16 bytes.
    CryptoPP::CBC_Mode<CryptoPP::AES>::Encryption cipher(bytes(key), size_t(key.size()), bytes(vector));
    return run(cipher, plain);
}

std::optional<QByteArray> decryptCbc(const QByteArray& cipherText, const QByteArray& key,
                                     const QByteArray& vector) {
    CryptoPP::CBC_Mode<CryptoPP::AES>::Decryption cipher(bytes(key), size_t(key.size()), bytes(vector));
    return tryRun(cipher, cipherText);
}

QByteArray encryptEcb(const QByteArray& plain, const QByteArray& key) {
    CryptoPP::ECB_Mode<CryptoPP::AES>::Encryption cipher(bytes(key), size_t(key.size()));
    return run(cipher, plain);
}

std::optional<QByteArray> decryptEcb(const QByteArray& cipherText, const QByteArray& key) {
    CryptoPP::ECB_Mode<CryptoPP::AES>::Decryption cipher(bytes(key), size_t(key.size()));
    return tryRun(cipher, cipherText);
}

} // namespace aes
