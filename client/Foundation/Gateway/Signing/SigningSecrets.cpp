#include "SigningSecrets.h"

#include "platform/Aes.h"

const SigningSecrets& SigningSecrets::builtIn() {
    static const SigningSecrets secrets =
#include PELORA_SIGNING_SECRETS
        ;
    return secrets;
}

QByteArray SigningSecrets::decipher(const QByteArray& stored) const {
    return aes::decryptEcb(QByteArray::fromBase64(stored), decodingKey).value_or(QByteArray());
}
