#pragma once

#include "LQSMSCodePage.h"

// Binds a mobile number to the signed-in account, as some of the service asks for.
class LQMobileBindingVC : public LQSMSCodePage {
    Q_OBJECT
public:
    LQMobileBindingVC();

protected:
    void fetchSMSCode() override { sendCodeToNewMobile(QStringLiteral("该手机号已与其他账号绑定")); }
    void submitted() override;
};
