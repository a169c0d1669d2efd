#pragma once

#include "LQSignInPage.h"

// Signing in with an account's name, which is a mobile number or an e-mail
// address, and its password.
class LQPasswordLoginVC : public LQSignInPage {
    Q_OBJECT
public:
    LQPasswordLoginVC();

protected:
    void submitted() override;

private:
    LQInput* user_;
    LQInput* password_;
};
