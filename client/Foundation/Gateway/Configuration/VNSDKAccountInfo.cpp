#include "VNSDKAccountInfo.h"

#include "Gateway/Login/LoginAdapter.h"
#include "platform/Aes.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QCoreApplication>
#include <QJsonDocument>

#include <array>

using namespace Qt::StringLiterals;

namespace {

struct FieldNames {
    const char* stored;     // in the user defaults
    const char* session;    // in the login module's session
    const char* handedOver; // in an older session, as the login module takes it
    bool endsWithSession;
};

// By VNSDKAccountInfo::Field.
constexpr std::array<FieldNames, VNSDKAccountInfo::SidInvalidTime + 1> fields = {{
    {"kVNSDKNetworkSDKAppToken", nullptr, nullptr, true},
    {"kVNSDKNetworkSDKPubkey", nullptr, nullptr, true},
    {"kVNSDKNetworkSDKQovSession", nullptr, nullptr, true},
    {"kVNSDKNetworkSDKSid", "sid", "sid", true},
    {"kVNSDKNetworkSDKNick", "nick", "nick", false},
    {"kVNSDKNetworkSDKUserId", "userId", "userId", false},
    {"kVNSDKNetworkSDKLoginToken", "loginToken", "autoLoginToken", true},
    {"kVNSDKNetworkSDKEcode", "ecode", "ecode", true},
    {"kVNSDKNetworkSDKLogintime", "loginTime", "loginTime", true},
    {"kVNSDKNetworkSDKCookies", "cookie", "cookies", true},
    {"kVNSDKNetworkSDKSSOToken", "ssoToken", "ssoToken", true},
    {"kVNSDKNetworkSDKPasswordKey", nullptr, nullptr, false},
    {"kVNSDKNetworkSDKLoginKey", nullptr, nullptr, false},
    {"kVNSDKNetworkSDKSidInvalidTimeKey", "sidInvalidTime", "expires", true},
}};

// Stored values are enciphered under the name of their entry.
QByteArray cipherKey(const char* name) {
    return QByteArray(name).left(32).leftJustified(32, '\0');
}

const QByteArray zeroVector(16, '\0');

void postLater(const QString& notification, std::chrono::milliseconds delay) {
    platform::runOnMainThreadAfter(
        delay, qApp, [notification] { platform::NotificationCenter::defaultCenter().post(notification); });
}

} // namespace

VNSDKAccountInfo& VNSDKAccountInfo::shareInstance() {
    static VNSDKAccountInfo account(platform::UserDefaults::standard(), LoginAdapter::sharedInstantce());
    return account;
}

VNSDKAccountInfo::VNSDKAccountInfo(platform::UserDefaults& defaults, LoginAdapter& login)
    : defaults_(defaults), login_(login) {
    if (!stored(Sid).isEmpty())
        handOverOlderSession();
}

void VNSDKAccountInfo::handOverOlderSession() {
    QVariantMap session;
    for (size_t i = 0; i < fields.size(); ++i) {
        const QString value = stored(Field(i));
        if (value.isEmpty())
            continue;
        values_.insert(Field(i), value);
        if (fields[i].handedOver)
            session.insert(QString::fromLatin1(fields[i].handedOver),
                           i == Cookies ? QJsonDocument::fromJson(value.toUtf8()).toVariant()
                                        : QVariant(value));
    }
    login_.storeSessionWithLoginResult(session);
    forgetSession();
}

void VNSDKAccountInfo::forgetSession() {
    for (size_t i = 0; i < fields.size(); ++i) {
        if (fields[i].endsWithSession)
            setValue(Field(i), {});
    }
}

void VNSDKAccountInfo::clearAccountInfo() {
    forgetSession();
    postLater(u"kVNSDKLogoutNotifation"_s, {});
}

QString VNSDKAccountInfo::value(Field field) const {
    const QString value = values_.value(field);
    if (!value.isEmpty() || !fields[field].session)
        return value;
    const QVariant inSession = login_.currentSession().value(QString::fromLatin1(fields[field].session));
    return field == Cookies && inSession.isValid()
               ? QString::fromUtf8(QJsonDocument::fromVariant(inSession).toJson(QJsonDocument::Compact))
               : inSession.toString();
}

void VNSDKAccountInfo::setValue(Field field, const QString& value) {
    if (field == UserId && !value.isEmpty() && value != stored(UserId))
        postLater(u"kVNSDKLoginSuccessNotifation"_s, std::chrono::milliseconds(500));
    values_.insert(field, value);
    const char* name = fields[field].stored;
    defaults_.setValue(QString::fromLatin1(name),
                       value.isEmpty() ? QVariant()
                                       : aes::encryptCbc(value.toUtf8(), cipherKey(name), zeroVector));
    defaults_.setValue(u"kUserInfoVersion"_s, QCoreApplication::applicationVersion());
}

QString VNSDKAccountInfo::stored(Field field) const {
    const char* name = fields[field].stored;
    const QByteArray cipher = defaults_.value(QString::fromLatin1(name)).toByteArray();
    return QString::fromUtf8(aes::decryptCbc(cipher, cipherKey(name), zeroVector).value_or(QByteArray()));
}
