/*
 * Loads the RSA key of a certificate and checks signatures against it. The constructor sets key_
 * only when the whole key could be read, and verify answers false without one. verify applies the
 * public key to the signature and compares the result with a block it builds from the text.
 */
#include "PackageSignature.h"

#include <QSslCertificate>
#include <QSslKey>

#include <cryptopp/rsa.h>

// Defined here so that users of the header don't need Crypto++.
struct PackageSignature::Key {
    CryptoPP::RSA::PublicKey rsa;
};

PackageSignature::PackageSignature(const QByteArray& certificate) {
    // Text that holds no certificate ends in an empty key, and key_ stays null.
    const QByteArray der =
        QSslCertificate(QByteArray::fromBase64(certificate), QSsl::Der).publicKey().toDer();
    if (der.isEmpty())
        return;
    auto key = std::make_unique<Key>();
    try {
        CryptoPP::ArraySource source(reinterpret_cast<const CryptoPP::byte*>(der.constData()),
                                     size_t(der.size()), true);
        key->rsa.Load(source);
    } catch (const CryptoPP::Exception&) {
        return; // no RSA key
    }
    key_ = std::move(key);
}

// Has to stand where Key is complete, because unique_ptr deletes it here.
PackageSignature::~PackageSignature() = default;

bool PackageSignature::verify(const QByteArray& text, const QByteArray& signature) const {
    if (!key_ || signature.size() != qsizetype(key_->rsa.GetModulus().ByteCount()))
        return false;
    const CryptoPP::Integer number(reinterpret_cast<const CryptoPP::byte*>(signature.constData()),
                                   size_t(signature.size()));
    // The 3 are the bytes 0 and 1 in front and the 0 before the text. A 256-byte signature over 32
    // bytes of text needs 221 bytes of padding; PKCS#1 asks for at least 8.
    const qsizetype padding = signature.size() - text.size() - 3;
    if (padding < 8 || number >= key_->rsa.GetModulus())
        return false;
    // Compared as a whole: nothing in the block is read before it is known to be right.
    const QByteArray expected = QByteArray("\0\1", 2) + QByteArray(padding, '\xff') + '\0' + text;
    QByteArray block(signature.size(), '\0');
    // Encode fills the whole block and pads with zeros in front, which keeps the leading 0 that a
    // number would lose.
    key_->rsa.ApplyFunction(number).Encode(reinterpret_cast<CryptoPP::byte*>(block.data()),
                                           size_t(block.size()));
    return block == expected;
}
