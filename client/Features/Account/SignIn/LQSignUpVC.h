#pragma once

#include "LQSMSCodePage.h"

// A new account: first the mobile number, then the password.
class LQSignUpVC : public LQSMSCodePage {
    Q_OBJECT
public:
    LQSignUpVC();

protected:
    void fetchSMSCode() override { sendCodeToNewMobile(QStringLiteral("该手机号已注册")); }
    void submitted() override;
};

class LQSignUpPasswordVC : public LQSignInPage {
    Q_OBJECT
public:
    LQSignUpPasswordVC();
    // The number that the code was sent to.
    void setMobile(const LQLoginRepo::Mobile& mobile, const QString& code);

protected:
    void submitted() override;

private:
    LQLoginRepo repo_;
    LQLoginRepo::Mobile mobile_;
    QString code_;
    LQInput* password_;
    LQInput* repeated_;
};
