#pragma once

#include "SigningSecrets.h"

// Enciphers small pieces of data with a key that is built in under a name.
namespace STATIC_ENCRYPT {

enum class KeyType {
    Cbc = 1, // AES-128, the key is its own initialisation vector
    Ecb = 2, // AES-256, the key filled up with zeros
};

enum class Error {
    None = 0,
    BadArguments = 16003,
    UnknownKey = 16702,
    CipherFailed = 16704,
    InputNotBase64 = 16706,
    KeyUnreadable = 16707,
    KeyTooShort = 16709,
};

enum class Form { Bytes, Base64 };

struct Result {
    QByteArray data; // empty on an error
    Error error = Error::None;
};

[[nodiscard]] Result Encrypt(const QByteArray& keyName, KeyType type, const QByteArray& plain,
                             Form output = Form::Bytes,
                             const SigningSecrets& secrets = SigningSecrets::builtIn());
// The inverse, of either form that Encrypt() gives.
[[nodiscard]] Result Decrypt(const QByteArray& keyName, KeyType type, const QByteArray& cipher,
                             Form input = Form::Bytes,
                             const SigningSecrets& secrets = SigningSecrets::builtIn());

} // namespace STATIC_ENCRYPT
