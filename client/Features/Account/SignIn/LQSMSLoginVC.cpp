#include "LQSMSLoginVC.h"

#include "LQMobileInput.h"
#include "Widgets/Label/LQStyledLabels.h"

using namespace Qt::StringLiterals;

LQSMSLoginVC::LQSMSLoginVC() {
    addMobileField();
    addCodeField();
    addSubmitButton(u"登录"_s);
    mobileInput_->setMobile(LQLoginRepo::lastLoginedMobile());
}

void LQSMSLoginVC::fetchSMSCode() {
    checkMobile([this, checked = mobile()](bool registered) {
        if (registered)
            return sendCode(checked, u"验证码发送失败，请重试！"_s);
        letFetchAgain();
        emit mobileIsNew(mobile());
    });
}

void LQSMSLoginVC::submitted() {
    const Mobile of = mobile();
    repo_.authorizeMobile(of.number, of.country, code(),
                          [=, this](const LQHTTPAuthToken& token, const auto& error) {
                              if (error)
                                  return showError(*error);
                              LQLoginRepo::saveLastLoginedMobile(of);
                              signInWithToken(token);
                          });
}

LQSMSUnregisteredVC::LQSMSUnregisteredVC()
    : LQSMSCodePage(u"该手机号尚未注册"_s), label_(new LQPrimaryLabel) {
    label_->setAlignment(Qt::AlignCenter);
    label_->setTextStyle(u"F16"_s);
    rows().addWidget(label_);
    rows().addSpacing(16);
    addCodeField();
    addSubmitButton(u"下一步"_s);
    addBackButton(u"返回登录"_s);
}

void LQSMSUnregisteredVC::setMobile(const Mobile& mobile) {
    mobile_ = mobile;
    label_->setText(mobile.number);
}

void LQSMSUnregisteredVC::submitted() {
    verifyCode([this] { emit codeVerified(mobile_, code()); });
}
