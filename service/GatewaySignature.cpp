#include "GatewaySignature.h"

#include <QCryptographicHash>
#include <QMessageAuthenticationCode>
#include <cryptopp/aes.h>
#include <cryptopp/modes.h>

namespace service {
namespace {

const QByteArray token = "token-for-development-tests-0001";
const QByteArray key = "0123456789ABCDEF";
const QByteArray vector = "fixed-iv-16bytes";

QByteArray hmac(const QByteArray& message) {
    return QMessageAuthenticationCode::hash(message, token, QCryptographicHash::Sha1).toHex();
}

} // namespace

QByteArray gatewaySignature(const QByteArray& signText) {
    QByteArray sealed = hmac(signText) + '&' + token;
    const auto padding = 16 - sealed.size() % 16;
    sealed.append(padding, char(padding));
    const auto bytes = [](const QByteArray& text) {
        return reinterpret_cast<const CryptoPP::byte*>(text.data());
    };
    CryptoPP::CBC_Mode<CryptoPP::AES>::Encryption cipher(bytes(key), 16, bytes(vector));
    auto* inPlace = reinterpret_cast<CryptoPP::byte*>(sealed.data());
    cipher.ProcessData(inPlace, inPlace, size_t(sealed.size()));
    return "mb00010010" + hmac(sealed.toBase64());
}

} // namespace service
