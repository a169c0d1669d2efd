#include "LQAccount.h"

#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

namespace {

const LQError unavailable{u"NSInvalidArgumentException"_s, 0, u"登录暂不可用"_s, {}};

} // namespace

void LQAccount::checkLoginWithCompletion(LoginCompletion completion) {
    if (authorized())
        return completion(&LQUser::currentUser(), false, false);
    LQToast::show(unavailable.message);
    completion(nullptr, false, true);
}

void LQAccount::authorizeUser(const QString&, const QString&, Success, Failure failure) {
    failure(unavailable);
}

void LQAccount::loginWithToken(const LQHTTPAuthToken&, Success, Failure failure) {
    failure(unavailable);
}

void LQAccount::dismissLogin() {}
void LQAccount::autoLogin() {}
void LQAccount::logout() {}
void LQAccount::showUserInfo(QWidget*) {}
void LQAccount::dismissUserInfo() {}
