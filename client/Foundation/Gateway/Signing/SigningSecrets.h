#pragma once

#include <QByteArray>
#include <QHash>

// What a signature is made with. Tokens and key are kept enciphered and are
// only deciphered while a signature is being made.
struct SigningSecrets {
    QByteArray decodingKey;                     // 32 characters that are themselves the AES-256 key
    QHash<QByteArray, QByteArray> storedTokens; // by app key
    QByteArray storedKey;
    QByteArray vector;                              // 16 bytes
    QHash<QByteArray, QByteArray> storedStaticKeys; // by name, for STATIC_ENCRYPT

    QByteArray decipher(const QByteArray& stored) const; // empty when damaged

    // The values of PELORA_SIGNING_SECRETS, a file chosen when the client is built.
    static const SigningSecrets& builtIn();
};
