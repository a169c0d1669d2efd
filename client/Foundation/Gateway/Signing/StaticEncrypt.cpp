#include "StaticEncrypt.h"

#include "platform/Aes.h"

namespace STATIC_ENCRYPT {
namespace {

constexpr qsizetype keySize = 16;

// The first bytes of the key by that name.
Result findKey(const QByteArray& name, KeyType type, const QByteArray& data, const SigningSecrets& secrets) {
    if ((type != KeyType::Cbc && type != KeyType::Ecb) || name.isEmpty() || data.isEmpty())
        return {{}, Error::BadArguments};
    const auto stored = secrets.storedStaticKeys.constFind(name);
    if (stored == secrets.storedStaticKeys.cend())
        return {{}, Error::UnknownKey};
    const QByteArray key = secrets.decipher(*stored);
    if (key.isEmpty())
        return {{}, Error::KeyUnreadable};
    if (key.size() < keySize)
        return {{}, Error::KeyTooShort};
    return {key.left(keySize)};
}

QByteArray filledUp(const QByteArray& key) {
    return key.leftJustified(32, '\0');
}

} // namespace

Result Encrypt(const QByteArray& keyName, KeyType type, const QByteArray& plain, Form output,
               const SigningSecrets& secrets) {
    const Result key = findKey(keyName, type, plain, secrets);
    if (key.error != Error::None)
        return key;
    const QByteArray cipher = type == KeyType::Cbc ? aes::encryptCbc(plain, key.data, key.data)
                                                   : aes::encryptEcb(plain, filledUp(key.data));
    return {output == Form::Base64 ? cipher.toBase64() : cipher};
}

Result Decrypt(const QByteArray& keyName, KeyType type, const QByteArray& cipher, Form input,
               const SigningSecrets& secrets) {
    const Result key = findKey(keyName, type, cipher, secrets);
    if (key.error != Error::None)
        return key;
    QByteArray bytes = cipher;
    if (input == Form::Base64) {
        bytes = QByteArray::fromBase64(cipher); // which may be broken into lines
        if (bytes.isEmpty())
            return {{}, Error::InputNotBase64};
    }
    const auto plain = type == KeyType::Cbc ? aes::decryptCbc(bytes, key.data, key.data)
                                            : aes::decryptEcb(bytes, filledUp(key.data));
    return plain ? Result{*plain} : Result{{}, Error::CipherFailed};
}

} // namespace STATIC_ENCRYPT
