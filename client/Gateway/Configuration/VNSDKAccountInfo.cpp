/*
 * Keeps the values of a gateway session in memory and writes them enciphered to the user defaults.
 * Getters read only the memory; the stored entries are read back just in the constructor. If that
 * finds a stored session id, it keeps the user id for this run and clears the session entries, so
 * the next start finds nothing to take over unless setSid() has written since.
 */
#include "Configuration/VNSDKAccountInfo.h"

#include "Signing/Aes.h"

#include <QCoreApplication>

namespace {

// Must stay above sessionKeys, which copies it: objects in one file are initialised in the order
// of their definition.
const QString sidKey = QStringLiteral("kVNSDKNetworkSDKSid");
const QString userIdKey = QStringLiteral("kVNSDKNetworkSDKUserId");

// What ends with the session; nick, user and password entries stay.
const QStringList sessionKeys = {
    QStringLiteral("kVNSDKNetworkSDKAppToken"),   QStringLiteral("kVNSDKNetworkSDKPubkey"),
    QStringLiteral("kVNSDKNetworkSDKQovSession"), sidKey,
    QStringLiteral("kVNSDKNetworkSDKLoginToken"), QStringLiteral("kVNSDKNetworkSDKEcode"),
    QStringLiteral("kVNSDKNetworkSDKLogintime"),  QStringLiteral("kVNSDKNetworkSDKCookies"),
    QStringLiteral("kVNSDKNetworkSDKSSOToken"),   QStringLiteral("kVNSDKNetworkSDKSidInvalidTimeKey"),
};

// Stored values are enciphered under the name of their entry.
QByteArray cipherKey(const QString& key) {
    // AES-256 needs exactly 32 bytes. The 19 characters of sidKey are filled up with 13 zero
    // bytes, while a name of 33 characters loses its last one.
    return key.toUtf8().left(32).leftJustified(32, '\0');
}

const QByteArray zeroVector(16, '\0');

} // namespace

VNSDKAccountInfo& VNSDKAccountInfo::shareInstance() {
    static VNSDKAccountInfo account(platform::UserDefaults::standard());
    return account;
}

VNSDKAccountInfo::VNSDKAccountInfo(platform::UserDefaults& defaults) : m_defaults(defaults) {
    if (stored(sidKey).isEmpty())
        return;
    // Goes straight into memory and not through set(), so the stored entry stays as it is.
    m_values.insert(userIdKey, stored(userIdKey));
    // The list includes sidKey, so sid() is empty afterwards.
    for (const QString& key : sessionKeys)
        set(key, {});
}

QString VNSDKAccountInfo::sid() const {
    return m_values.value(sidKey);
}

void VNSDKAccountInfo::setSid(const QString& sid) {
    set(sidKey, sid);
}

QString VNSDKAccountInfo::userId() const {
    return m_values.value(userIdKey);
}

void VNSDKAccountInfo::setUserId(const QString& userId) {
    set(userIdKey, userId);
}

void VNSDKAccountInfo::set(const QString& key, const QString& value) {
    m_values.insert(key, value);
    // Empty text is not enciphered; the entry gets an empty variant instead.
    m_defaults.setValue(key, value.isEmpty() ? QVariant()
                                             : aes::encryptCbc(value.toUtf8(), cipherKey(key), zeroVector));
    m_defaults.setValue(QStringLiteral("kUserInfoVersion"), QCoreApplication::applicationVersion());
}

QString VNSDKAccountInfo::stored(const QString& key) const {
    const QByteArray cipher = m_defaults.value(key).toByteArray();
    // A value that can't be deciphered comes back as empty text, just like one that is missing.
    return QString::fromUtf8(aes::decryptCbc(cipher, cipherKey(key), zeroVector).value_or(QByteArray()));
}
