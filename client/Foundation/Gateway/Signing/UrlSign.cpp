#include "UrlSign.h"

#include "platform/Aes.h"

#include <QCryptographicHash>
#include <QMessageAuthenticationCode>

namespace {

// The versions of the stored token and key, which the gateway finds them by.
constexpr char signaturePrefix[] = "mb"
                                   "0001"
                                   "001"
                                   "0";

QByteArray hmac(const QByteArray& message, const QByteArray& key) {
    return QMessageAuthenticationCode::hash(message, key, QCryptographicHash::Sha1).toHex();
}

} // namespace

UrlSignature UrlSign(const SigningSecrets& secrets, const QByteArray& appKey, UrlSignMode mode,
                     const QByteArray& text, qsizetype capacity) {
    const bool known = mode == UrlSignMode::Composite || mode == UrlSignMode::Plain;
    if (!known || appKey.isEmpty() || text.isEmpty())
        return {{}, UrlSignError::BadArguments};
    const auto storedToken = secrets.storedTokens.constFind(appKey);
    if (storedToken == secrets.storedTokens.cend())
        return {{}, UrlSignError::UnknownAppKey};

    const QByteArray token = secrets.decipher(*storedToken);
    const QByteArray key = secrets.decipher(secrets.storedKey);
    if (token.isEmpty() || key.isEmpty())
        return {{}, UrlSignError::SecretUnreadable};

    QByteArray signature = hmac(text, token);
    if (mode == UrlSignMode::Composite) {
        if (key.size() < 16 || secrets.vector.size() != 16)
            return {{}, UrlSignError::CipherFailed};
        const QByteArray sealed = aes::encryptCbc(signature + '&' + token, key.left(16), secrets.vector);
        signature = signaturePrefix + hmac(sealed.toBase64(), token);
    }
    if (signature.size() >= capacity)
        return {{}, UrlSignError::BufferTooSmall};
    return {signature, UrlSignError::None};
}
