#pragma once

#include "LQSignInPage.h"

class LQMobileInput;
class LQSMSCodeFetcherButton;

// A page that sends a code to a mobile number and takes it from the user.
class LQSMSCodePage : public LQSignInPage {
    Q_OBJECT
public:
    using Mobile = LQLoginRepo::Mobile;

    void forgetCode(); // that was typed: it signs in whoever has it

signals:
    void codeVerified(const LQLoginRepo::Mobile& mobile, const QString& code);

protected:
    explicit LQSMSCodePage(const QString& title = {}) : LQSignInPage(title) {}

    void addMobileField();
    void addCodeField();

    virtual Mobile mobile() const;
    QString code() const;

    // The user wants a code.
    virtual void fetchSMSCode() = 0;
    void sendCode(const Mobile& to, const QString& refusal = QStringLiteral("验证码发送失败，请重试"));
    // Sends the code unless the number is registered, for which there is only this text.
    void sendCodeToNewMobile(const QString& registered);
    // Then `verified`, if it is right.
    void verifyCode(const std::function<void()>& verified);

    // Whether the number is registered. The code's button waits meanwhile.
    void checkMobile(const std::function<void(bool registered)>& completion);
    void letFetchAgain();

    QString problemOf(const LQInput& input) const override;
    void validated(const LQInput& input, bool passed) override;

    LQLoginRepo repo_;
    LQMobileInput* mobileInput_ = nullptr; // null: the number is given

private:
    LQInput* codeInput_ = nullptr;
    LQSMSCodeFetcherButton* fetcherButton_ = nullptr;
};
