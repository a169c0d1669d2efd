#pragma once

#include "LQSMSCodePage.h"

class LQLabel;

// Signing in with a code sent to the mobile number.
class LQSMSLoginVC : public LQSMSCodePage {
    Q_OBJECT
public:
    LQSMSLoginVC();

signals:
    void mobileIsNew(const LQLoginRepo::Mobile& mobile); // nobody has an account with it

protected:
    void fetchSMSCode() override;
    void submitted() override;
};

// For a number without an account: on the way to one.
class LQSMSUnregisteredVC : public LQSMSCodePage {
    Q_OBJECT
public:
    LQSMSUnregisteredVC();
    void setMobile(const Mobile& mobile);

protected:
    Mobile mobile() const override { return mobile_; }
    void fetchSMSCode() override { sendCode(mobile_); }
    void submitted() override;

private:
    Mobile mobile_;
    LQLabel* label_;
};
