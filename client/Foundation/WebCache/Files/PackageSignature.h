#pragma once

#include <QByteArray>

#include <memory>

// Checks who signed a package, with the key of one certificate.
class PackageSignature {
public:
    explicit PackageSignature(const QByteArray& certificate); // DER, in Base64
    ~PackageSignature();

    bool isUsable() const { return key_ != nullptr; } // whether there is a key

    // The signature is over the text itself: RSA, PKCS#1 v1.5 padding, no digest
    // algorithm named in it. Any thread. Never true without a usable certificate.
    bool verify(const QByteArray& text, const QByteArray& signature) const;

private:
    struct Key;
    std::unique_ptr<const Key> key_;
};
