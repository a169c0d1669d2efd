#pragma once

#include "SigningSecrets.h"

enum class UrlSignMode {
    Composite = 1, // 50 characters: "mb", the token's and the key's versions, "0", 40 hexadecimal digits
    Plain = 2,     // 40 hexadecimal digits
};

enum class UrlSignError {
    None = 0,
    BufferTooSmall = 16002,
    BadArguments = 16003,
    CipherFailed = 16503,
    SecretUnreadable = 16505,
    UnknownAppKey = 16702,
};

struct UrlSignature {
    QByteArray text; // empty on an error
    UrlSignError error = UrlSignError::None;
};

// Signs a text for an application. A signature takes the place of its text in
// the request, so it has to be shorter than `capacity`.
[[nodiscard]] UrlSignature UrlSign(const SigningSecrets& secrets, const QByteArray& appKey, UrlSignMode mode,
                                   const QByteArray& text, qsizetype capacity);
