#include "LQSignUpVC.h"

#include "LQMobileInput.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/Label/LQStyledLabels.h"

#include <QHBoxLayout>

using namespace Qt::StringLiterals;

namespace {

LQInput* passwordInput(const QString& placeholder) {
    auto* const input = new LQInput;
    input->setType(u"password"_s);
    input->setPlaceholder(placeholder);
    return input;
}

} // namespace

LQSignUpVC::LQSignUpVC() : LQSMSCodePage(u"注册"_s) {
    addMobileField();
    addCodeField();
    addSubmitButton(u"下一步"_s);
    addBackButton(u"返回登录"_s);

    rows().addSpacing(12);
    auto* const agreement = new QHBoxLayout;
    agreement->setSpacing(0);
    agreement->addStretch();
    agreement->addWidget(new LQSecondaryLabel(u"注册即表示同意"_s));
    for (const auto& [title, page] : {std::pair(u"《注册协议》"_s, u"signup-protocol"_s),
                                      std::pair(u"《用户协议》"_s, u"signup-agreement"_s)}) {
        auto* const link = new LQTertiaryLinkLabel(title);
        agreement->addWidget(link);
        connect(link, &LQLinkLabel::clicked, this, [page = page] {
            LQAlert::showWebContentWithURL(QUrl(u"qrc:/documents/%1.html"_s.arg(page)));
        });
    }
    agreement->addStretch();
    rows().addLayout(agreement);
}

void LQSignUpVC::submitted() {
    verifyCode([this] { emit codeVerified(mobile(), code()); });
}

LQSignUpPasswordVC::LQSignUpPasswordVC()
    : LQSignInPage(u"设置密码"_s), password_(passwordInput(u"6-12位数字/字母/符号"_s)),
      repeated_(passwordInput(u"再次输入密码"_s)) {
    addField(password_);
    addField(repeated_);
    addSubmitButton(u"注册并登录"_s);
    addBackButton(u"上一步"_s);
    connect(this, &LQSignInPage::wentBack, this, [this] {
        password_->setText({});
        repeated_->setText({});
        clearErrorTips();
    });
}

void LQSignUpPasswordVC::setMobile(const LQLoginRepo::Mobile& mobile, const QString& code) {
    mobile_ = mobile;
    code_ = code;
}

void LQSignUpPasswordVC::submitted() {
    const QString password = password_->text(), repeated = repeated_->text();
    if (password.isEmpty())
        return showErrorTips(u"请输入密码"_s, password_);
    if (password.size() < 6 || password.size() > 12)
        return showErrorTips(u"请输入6-12位数字/字母/符号"_s, password_);
    if (repeated.isEmpty())
        return showErrorTips(u"请再次输入密码"_s, repeated_);
    if (repeated != password)
        return showErrorTips(u"设置密码不一致，请确认"_s, repeated_);
    repo_.registerMobile(mobile_.number, mobile_.country, code_, password,
                         [this](const LQHTTPAuthToken& token, const auto& error) {
                             if (error)
                                 showError(*error);
                             else
                                 signInWithToken(token);
                         });
}
