#pragma once

#include "Account/LQHTTPAuthToken.h"
#include "Base/Core/LQError.h"

#include <QVariantList>

#include <functional>
#include <memory>
#include <optional>

// What the sign-in pages ask the service, and who signed in here last. A page
// has one of its own: answers that come when it has gone are dropped. Country
// codes are an entry's "prefix"; empty texts are left out of a call.
class LQLoginRepo {
public:
    // `error` is the service's no or the network's failure; the answer is empty then.
    template <class Answer>
    using Completion = std::function<void(const Answer& answer, const std::optional<LQError>& error)>;

    enum QRCodeState {
        QRCodeFailed = 0, // asking did; the service's own codes are those from 10000 on
        QRCodeWaiting = 10000,
        QRCodeScanned = 10001,
        QRCodeExpired = 10004,
        QRCodeConfirmed = 10006,
    };

    // The picture's address and the token to ask for the state with; both empty on failure.
    void generateQRCode(std::function<void(const QString& url, const QString& token)> completion);
    // `signIn` has no expiry, and only counts when confirmed.
    void queryQRCodeLoginState(const QString& token,
                               std::function<void(int state, const LQHTTPAuthToken& signIn)> completion);

    void checkIfRegisteredMobile(const QString& mobile, const QString& country, Completion<bool> completion);
    void sendAuthCodeToMobile(const QString& mobile, const QString& country, Completion<bool> completion);
    void verifyAuthCode(const QString& code, const QString& mobile, const QString& country,
                        Completion<bool> completion);
    void authorizeMobile(const QString& mobile, const QString& country, const QString& code,
                         Completion<LQHTTPAuthToken> completion);
    void registerMobile(const QString& mobile, const QString& country, const QString& code,
                        const QString& password, Completion<LQHTTPAuthToken> completion);
    void bindMobile(const QString& mobile, const QString& country, const QString& code,
                    Completion<bool> completion);

    // Maps with "name", "code" (as shown) and "prefix", the common ones first.
    // Asked for once; then answered within the call.
    void fetchCountryCodes(Completion<QVariantList> completion);

    static QString lastLoginedUsername();
    static void saveLastLoginedUsername(const QString& name);
    struct Mobile {
        QString number, country;
    };
    static Mobile lastLoginedMobile();
    static void saveLastLoginedMobile(const Mobile& mobile);

private:
    template <class Answer>
    void ask(const QString& api, const QVariantMap& parameters, Answer (*read)(const QVariantMap& data),
             Completion<Answer> completion);

    QVariantList countryCodes_;
    std::shared_ptr<int> alive_ = std::make_shared<int>();
};
