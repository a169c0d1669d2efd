/*
 * Checks the account and password locally, then signs in through LQAccount. On success the name is
 * saved for the next time and the sign-in window is dismissed; on failure this page shows the
 * error if it still exists.
 */
#include "LQPasswordLoginVC.h"

#include "Account/LQAccount.h"
#include "Widgets/Form/LQFormUtils.h"
#include "Widgets/Form/LQInput.h"

using namespace Qt::StringLiterals;

namespace {

// Null when it may be an account's name.
QString problemOfAccount(const QString& account) {
    // An "@" decides the kind: with it the text must be an e-mail address, without it a number.
    if (account.isEmpty())
        return u"请输入账号"_s;
    if (account.contains(u'@'))
        return LQFormUtils::isEmail(account) ? QString() : u"邮箱格式错误"_s;
    return LQFormUtils::isNumber(account) ? QString() : u"手机号码格式错误"_s;
}

} // namespace

LQPasswordLoginVC::LQPasswordLoginVC() : user_(new LQInput), password_(new LQInput) {
    user_->setPlaceholder(u"手机号或邮箱"_s);
    user_->setText(LQLoginRepo::lastLoginedUsername());
    password_->setPlaceholder(u"密码"_s);
    password_->setType(u"password"_s);
    addField(user_);
    addField(password_);
    addSubmitButton(u"登录"_s);
}

void LQPasswordLoginVC::submitted() {
    const QString account = user_->text().trimmed();
    const QString problem = problemOfAccount(account);
    // A wrong format is held back until there is a password. "abc" alone asks for the password;
    // "abc" with one reports the number's format. An empty account is reported in either case.
    if (account.isEmpty() || (!problem.isNull() && !password_->text().isEmpty()))
        return showErrorTips(problem, user_);
    if (password_->text().isEmpty())
        return showErrorTips(u"请输入密码"_s, password_);
    // The success handler captures the name and not the page, so it works even if the page has
    // gone. The failure handler needs the page and checks for it.
    LQAccount::authorizeUser(
        account, password_->text(),
        [account](const LQUser&) {
            LQLoginRepo::saveLastLoginedUsername(account);
            LQAccount::dismissLogin();
        },
        [self = QPointer(this)](const LQError& error) {
            if (self)
                self->showError(error);
        });
}
