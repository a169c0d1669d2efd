/*
 * Holds signing and encryption to fixed results, so that a change in the order of fields, the keys
 * or the padding shows up at once. Signing takes a finished text, an app key, a mode and the room
 * for the result, and returns either text or an error. Encryption is checked by a round trip for
 * both key types and both forms. The last test covers the lookup of API names that need a login
 * signature.
 */
#include "Gateway/Signing/StaticEncrypt.h"
#include "Gateway/Signing/UrlSign.h"
#include "Gateway/Signing/VNSDKWEXORequestSignConfig.h"

#include <gtest/gtest.h>

namespace {

// Fields are joined by & and an empty one keeps its separator. Leaving one out would shift those
// behind it and change the signature.
const QByteArray text = "&&&20000001&99914b932bd37a50b983c5e7c90ae93b&1500000000&a.b.c&1.0&&&&&&11";
const QByteArray signature = "mb0001001092fd3c074f830a5711fb3a3bb6ce572fb837e351";

TEST(UrlSign, SignsByTheRule) {
    const auto& secrets = SigningSecrets::builtIn();
    EXPECT_EQ(UrlSign(secrets, "20000001", UrlSignMode::Composite, text, text.size()).text, signature);
    // The same text and key in the other mode give the bare 40 digits, without the ten characters
    // in front.
    EXPECT_EQ(UrlSign(secrets, "20000001", UrlSignMode::Plain, text, text.size()).text,
              "cda908b52ba6e5b7d0a6da664823b1d8c442413c");
    const QByteArray full = "zk1&42&&20000001&8e66a297a62187c5c7c56e7f116eebb1&1500000000&wexo.nimbara.music."
                            "songservice.getsongs&1.0&&100001@pelora_Mac_7.0.6&&30.250000&120.500000&11";
    EXPECT_EQ(UrlSign(secrets, "20000001", UrlSignMode::Composite, full, full.size()).text,
              "mb00010010fffcec0e39e7dd1388d8be91a678a69f3c84f769");
}

TEST(UrlSign, SaysWhyItCannot) {
    SigningSecrets damaged = SigningSecrets::builtIn();
    // The app key is still known but its token can't be read, which must be told apart from a key
    // that doesn't exist.
    damaged.storedTokens["20000001"] = "!!";
    // The composite signature has 50 characters and needs room for one more: 51 is enough and 50
    // is too small. The mode is an int so that a value like 3 can be tried as well.
    const struct {
        SigningSecrets secrets;
        QByteArray appKey;
        int mode;
        qsizetype capacity;
        UrlSignError error;
    } cases[] = {
        {SigningSecrets::builtIn(), "20000001", 1, 51, UrlSignError::None},
        {SigningSecrets::builtIn(), "20000001", 1, 50, UrlSignError::BufferTooSmall},
        {SigningSecrets::builtIn(), "20000001", 3, 100, UrlSignError::BadArguments},
        {SigningSecrets::builtIn(), "", 1, 100, UrlSignError::BadArguments},
        {SigningSecrets::builtIn(), "other", 1, 100, UrlSignError::UnknownAppKey},
        {damaged, "20000001", 1, 100, UrlSignError::SecretUnreadable},
    };
    for (const auto& [secrets, appKey, mode, capacity, error] : cases) {
        const UrlSignature result = UrlSign(secrets, appKey, UrlSignMode(mode), text, capacity);
        EXPECT_EQ(result.error, error);
        // Text and error exclude each other, so a failed signing can't leave a partial signature
        // behind.
        EXPECT_EQ(result.text.isEmpty(), error != UrlSignError::None);
    }
}

TEST(StaticEncrypt, DecryptsWhatItEncrypts) {
    using namespace STATIC_ENCRYPT;
    // The length is given because the text contains a null, at which the constructor would
    // otherwise stop.
    const QByteArray plain("with a \0 within", 15);
    for (const KeyType type : {KeyType::Cbc, KeyType::Ecb}) {
        for (const Form form : {Form::Bytes, Form::Base64}) {
            const Result cipher = Encrypt("key01", type, plain, form);
            EXPECT_EQ(cipher.error, Error::None);
            // Padding fills the 15 bytes up to one block of 16, and Base64 turns 16 bytes into 24
            // characters.
            EXPECT_EQ(cipher.data.size(), form == Form::Bytes ? 16 : 24);
            EXPECT_EQ(Decrypt("key01", type, cipher.data, form).data, plain);
        }
        // Base64 is often broken into lines, so decryption has to pass over line breaks.
        const QByteArray lines = Encrypt("key01", type, plain, Form::Base64).data.insert(12, "\r\n");
        EXPECT_EQ(Decrypt("key01", type, lines, Form::Base64).data, plain);
        // Seven bytes are no whole block, so the cipher itself refuses them.
        EXPECT_EQ(Decrypt("key01", type, "damaged").error, Error::CipherFailed);
    }
    EXPECT_EQ(Encrypt("key02", KeyType::Cbc, plain).error, Error::UnknownKey);
    EXPECT_EQ(Encrypt("key01", KeyType(3), plain).error, Error::BadArguments);
    EXPECT_EQ(Decrypt("key01", KeyType::Cbc, "!!", Form::Base64).error, Error::InputNotBase64);
}

TEST(RequestSignConfig, FindsNamesInAnyCase) {
    VNSDKWEXORequestSignConfig::addEcodeSignAPI({"A.b"});
    EXPECT_TRUE(VNSDKWEXORequestSignConfig::needLoginSignForMethod("a.B"));
    // The whole name has to match. One that merely begins with a listed name isn't found.
    EXPECT_FALSE(VNSDKWEXORequestSignConfig::needLoginSignForMethod("a.b.c"));
}

} // namespace
