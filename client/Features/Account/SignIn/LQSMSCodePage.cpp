#include "LQSMSCodePage.h"

#include "LQMobileInput.h"
#include "LQSMSCodeFetcherButton.h"
#include "Widgets/Form/LQFormUtils.h"

using namespace Qt::StringLiterals;

void LQSMSCodePage::addMobileField() {
    mobileInput_ = new LQMobileInput;
    mobileInput_->setRequired(true);
    mobileInput_->setRequiredTips(u"请输入手机号"_s);
    addField(mobileInput_);
}

void LQSMSCodePage::addCodeField() {
    codeInput_ = new LQInput;
    codeInput_->setPlaceholder(u"短信验证码"_s);
    codeInput_->setRequired(true);
    codeInput_->setRequiredTips(u"请输入验证码"_s);
    fetcherButton_ = new LQSMSCodeFetcherButton;
    connect(fetcherButton_, &QAbstractButton::clicked, this, [this] {
        clearErrorTips();
        fetcherButton_->setEnabled(false);
        fetchSMSCode();
    });
    addField(codeInput_, fetcherButton_);
}

LQLoginRepo::Mobile LQSMSCodePage::mobile() const {
    return mobileInput_->mobile();
}

QString LQSMSCodePage::code() const {
    return codeInput_->text().trimmed();
}

void LQSMSCodePage::forgetCode() {
    codeInput_->setText({});
}

void LQSMSCodePage::letFetchAgain() {
    fetcherButton_->setEnabled(true);
}

void LQSMSCodePage::sendCode(const Mobile& to, const QString& refusal) {
    repo_.sendAuthCodeToMobile(to.number, to.country, [=, this](bool sent, const auto& error) {
        if (sent) {
            fetcherButton_->setCountdown(60);
            return codeInput_->setFocus();
        }
        letFetchAgain();
        showErrorTips(error ? error->message : refusal);
    });
}

void LQSMSCodePage::checkMobile(const std::function<void(bool)>& completion) {
    const Mobile asked = mobile();
    repo_.checkIfRegisteredMobile(asked.number, asked.country, [=, this](bool registered, const auto& error) {
        if (!error)
            return completion(registered);
        letFetchAgain();
        showErrorTips(error->message, mobileInput_);
    });
}

void LQSMSCodePage::sendCodeToNewMobile(const QString& registered) {
    checkMobile([=, this, checked = mobile()](bool isRegistered) {
        if (!isRegistered)
            return sendCode(checked);
        letFetchAgain();
        showErrorTips(registered, mobileInput_);
    });
}

void LQSMSCodePage::verifyCode(const std::function<void()>& verified) {
    const Mobile of = mobile();
    repo_.verifyAuthCode(code(), of.number, of.country, [=, this](bool isRight, const auto& error) {
        if (isRight)
            verified();
        else
            showErrorTips(error ? error->message : u"验证码错误"_s);
    });
}

QString LQSMSCodePage::problemOf(const LQInput& input) const {
    return &input == mobileInput_ && !LQFormUtils::isNumber(mobile().number) ? u"手机号码格式错误"_s
                                                                             : QString();
}

void LQSMSCodePage::validated(const LQInput& input, bool passed) {
    if (&input == mobileInput_ && fetcherButton_->countdown() == 0)
        fetcherButton_->setEnabled(passed);
}
