/*
 * Sends the sign-in calls to the service and turns their answers into typed values. The calls go
 * through ask, which cleans the parameters, makes a GET request and hands either a read answer or
 * an error to the completion. Country codes are kept in the object after the first success, while
 * the last name and mobile number go to the user defaults through static methods.
 */
#include "LQLoginRepo.h"

#include "Base/Utils/LQStringUtils.h"
#include "Gateway/LQHTTPManager.h"
#include "platform/UserDefaults.h"

using namespace Qt::StringLiterals;

namespace {

const QString userService = u"wexo.nimbara.user.facade.pelorauserservice."_s;
const QString codeService = u"wexo.nimbara.user.qrcodeservice."_s;

const QString usernameKey = u"account.last-logined-user"_s;
const QString mobileKey = u"account.last-logined-mobile"_s;
const QString countryKey = u"account.last-logined-countrycode"_s;

bool result(const QVariantMap& data) {
    return data[u"result"_s].toBool();
}

} // namespace

// Answer is named at each call, which lets a lambda without captures convert to the plain function
// pointer that `read` is. State from the caller therefore belongs in the completion, not in
// `read`.
template <class Answer>
void LQLoginRepo::ask(const QString& api, const QVariantMap& parameters,
                      Answer (*read)(const QVariantMap& data), Completion<Answer> completion) {
    QVariantMap given = parameters;
    // Only empty texts are dropped. Numbers and booleans stay even when zero or false, so
    // checkExist = 0 and invalidCode = false still reach the service.
    erase_if(given, [](const auto& parameter) {
        return parameter.value().typeId() == QMetaType::QString && parameter.value().toString().isEmpty();
    });
    // alive_ is destroyed with this object, so the weak pointer expires and neither handler calls
    // the completion afterwards. Pages rely on this when they capture themselves in a completion,
    // which works as long as the repo is their member.
    LQHTTPManager::manager().GET(
        api, given,
        [=, page = std::weak_ptr(alive_)](const QVariant& data) {
            if (!page.expired())
                completion(read(data.toMap()), {});
        },
        [=, page = std::weak_ptr(alive_)](const LQError& error) {
            if (!page.expired())
                completion({}, error);
        });
}

// The error needs no look here: a failure comes with an empty map, from which both texts are read
// as empty.
void LQLoginRepo::generateQRCode(std::function<void(const QString& url, const QString& token)> completion) {
    ask<QVariantMap>(
        codeService + "generateqrcode"_L1, {{u"loginFrom"_s, u"pelora_pc"_s}},
        [](const QVariantMap& data) { return data; },
        [completion = std::move(completion)](const QVariantMap& data, const auto&) {
            completion(data[u"url"_s].toString(), data[u"lgToken"_s].toString());
        });
}

// An answer without a "code" also reads as 0, the same as QRCodeFailed. The sign-in is read from
// the map in every state, so the caller has to check the state before using it.
void LQLoginRepo::queryQRCodeLoginState(
    const QString& token, std::function<void(int state, const LQHTTPAuthToken& signIn)> completion) {
    ask<QVariantMap>(
        codeService + "qrcodelogin"_L1, {{u"lgToken"_s, token}}, [](const QVariantMap& data) { return data; },
        [completion = std::move(completion)](const QVariantMap& data, const std::optional<LQError>& error) {
            completion(error ? QRCodeFailed : data[u"code"_s].toInt(), LQHTTPAuthToken::fromAnswer(data));
        });
}

void LQLoginRepo::checkIfRegisteredMobile(const QString& mobile, const QString& country,
                                          Completion<bool> completion) {
    ask<bool>(userService + "validateloginmobile"_L1, {{u"mobile"_s, mobile}, {u"countryCode"_s, country}},
              result, std::move(completion));
}

// This answer is read from "status", not from "result" as in the other yes-or-no calls.
void LQLoginRepo::sendAuthCodeToMobile(const QString& mobile, const QString& country,
                                       Completion<bool> completion) {
    ask<bool>(
        userService + "sendsmscode"_L1,
        {{u"account"_s, mobile}, {u"countryCode"_s, country}, {u"checkExist"_s, 0}},
        [](const QVariantMap& data) { return data[u"status"_s].toBool(); }, std::move(completion));
}

// Checking comes before the code is put to use: bindMobile and registerMobile send the same code
// once more. invalidCode is false here and true in registerMobile.
void LQLoginRepo::verifyAuthCode(const QString& code, const QString& mobile, const QString& country,
                                 Completion<bool> completion) {
    ask<bool>(
        userService + "verifysmscode"_L1,
        {{u"account"_s, mobile}, {u"countryCode"_s, country}, {u"code"_s, code}, {u"invalidCode"_s, false}},
        result, std::move(completion));
}

void LQLoginRepo::authorizeMobile(const QString& mobile, const QString& country, const QString& code,
                                  Completion<LQHTTPAuthToken> completion) {
    ask<LQHTTPAuthToken>(userService + "loginmobilesmscode"_L1,
                         {{u"mobile"_s, mobile}, {u"countryCode"_s, country}, {u"smsCode"_s, code}},
                         LQHTTPAuthToken::fromAnswer, std::move(completion));
}

// The call carries what MD5Value makes of the password, not the text that was typed. The code is
// the one that went through verifyAuthCode before.
void LQLoginRepo::registerMobile(const QString& mobile, const QString& country, const QString& code,
                                 const QString& password, Completion<LQHTTPAuthToken> completion) {
    ask<LQHTTPAuthToken>(userService + "register"_L1,
                         {{u"account"_s, mobile},
                          {u"countryCode"_s, country},
                          {u"password"_s, LQStringUtils::MD5Value(password)},
                          {u"validateCode"_s, code},
                          {u"invalidCode"_s, true}},
                         LQHTTPAuthToken::fromAnswer, std::move(completion));
}

void LQLoginRepo::bindMobile(const QString& mobile, const QString& country, const QString& code,
                             Completion<bool> completion) {
    ask<bool>(userService + "bindmobile"_L1,
              {{u"mobile"_s, mobile}, {u"countryCode"_s, country}, {u"validateCode"_s, code}}, result,
              std::move(completion));
}

// Once the list is there, the completion runs before this method returns, so callers must have
// their own state ready before they call. The later handler may use `this` because ask doesn't run
// it when the repo has gone.
void LQLoginRepo::fetchCountryCodes(Completion<QVariantList> completion) {
    if (!countryCodes_.isEmpty())
        return completion(countryCodes_, {});
    ask<QVariantList>(
        userService + "getcountrycode"_L1, {},
        [](const QVariantMap& data) { return data[u"countryCodeVOs"_s].toList(); },
        [this, completion = std::move(completion)](QVariantList codes, const std::optional<LQError>& error) {
            if (error)
                return completion({}, error);
            // An empty list counts as a failure. It is not stored, so the next call asks the
            // service again.
            if (codes.isEmpty())
                return completion({}, LQError{u"LQLogin"_s, 0, u"Failed to fetch country codes."_s, {}});
            // Highest "common" first, and a missing one counts as 0. The stable sort keeps the
            // service's order among equals: values 0, 1, 0, 1 put the second and fourth entries
            // first, then the first and third.
            std::ranges::stable_sort(codes, std::greater(), [](const QVariant& code) {
                return code.toMap()[u"common"_s].toLongLong();
            });
            countryCodes_ = codes;
            completion(codes, {});
        });
}

QString LQLoginRepo::lastLoginedUsername() {
    return platform::UserDefaults::standard().value(usernameKey).toString();
}

void LQLoginRepo::saveLastLoginedUsername(const QString& name) {
    platform::UserDefaults::standard().setValue(usernameKey, name);
}

LQLoginRepo::Mobile LQLoginRepo::lastLoginedMobile() {
    const auto& defaults = platform::UserDefaults::standard();
    return {defaults.value(mobileKey).toString(), defaults.value(countryKey).toString()};
}

// Number and country are one value in two keys. Write both together, or the next reader pairs a
// number with another one's country.
void LQLoginRepo::saveLastLoginedMobile(const Mobile& mobile) {
    platform::UserDefaults::standard().setValue(mobileKey, mobile.number);
    platform::UserDefaults::standard().setValue(countryKey, mobile.country);
}
