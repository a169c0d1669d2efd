/*
 * Takes a sign-in from the password or a stored token to a filled LQUser and the notification
 * about it. LQAccount's static functions hand over to one Module, which holds the window, the
 * waiting completion and the retry timer. A sign-in first sets the token on the gateway, then goes
 * through queryUser, and finishLogin announces the result. Signing out removes the token, empties
 * the user and posts the same notification. Answers arrive later, so they are matched against the
 * token in use before they count.
 */
#include "LQAccount.h"

#include "Account/Profile/LQProfileBriefVC.h"
#include "Account/SignIn/LQLoginVC.h"
#include "Account/SignIn/LQMobileBindingVC.h"
#include "Base/Core/LQLogFactory.h"
#include "Base/Utils/LQStringUtils.h"
#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/LQHTTPManager.h"
#include "Statistics/LQStatistics.h"
#include "Storage/LQStorage.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Popover/LQPopover.h"
#include "Widgets/Window/LQModalWindow.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/NotificationCenter.h"

#include <QDateTime>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString storageName = u"account"_s;
const QString tokenKey = u"token"_s;
const QString userService = u"wexo.nimbara.user.facade.pelorauserservice."_s;

constexpr auto firstRetry = 30s, longestRetry = 3600s;

LQHTTPManager& gateway() {
    return LQHTTPManager::manager();
}

// The service itself says that the token is no good any more.
bool refusesToken(const LQError& error) {
    static const QStringList codes{
        u"FAIL_SYS_SESSION_EXPIRED"_s, u"FAIL_SYS_ILLEGAL_ACCESS_TOKEN"_s, u"FAIL_SYS_ACCESS_TOKEN_EXPIRED"_s,
        u"FAIL_SYS_ACCESS_TOKEN_PARAM_INVALID"_s, u"FAIL_SYS_QOVAUTH_ACCESSTOKENEXPIRED_ERROR"_s};
    return codes.contains(error.details[u"errorCode"_s].toString());
}

LQError missing(const QString& message) {
    return {u"NSInvalidArgumentException"_s, 0, message, {}};
}

// What LQAccount's functions share: windows, the request that waits for
// sign-in, and how the automatic one goes on.
class Module : public QObject {
public:
    static Module& shared() {
        // The parent deletes the module; the QPointer then turns null, so no stale pointer is
        // returned. The archive is registered before the module exists, and so before it reads or
        // writes a token.
        static QPointer<Module> module;
        if (!module) {
            LQHTTPAuthToken::registerArchive();
            module = new Module;
            module->setParent(LQWindow::ownerUntilTheEnd());
        }
        return *module;
    }
    ~Module() override {
        // Both are created without a parent, so the module deletes them. If one is gone already,
        // its QPointer is null and delete does nothing.
        delete loginWindow_;
        delete profilePopover_;
    }

    void requestLogin(LQAccount::LoginCompletion completion);
    void dismissLogin() {
        if (loginWindow_)
            loginWindow_->close();
    }

    void saveToken(const LQHTTPAuthToken& token);
    void removeToken();
    // `refused`: the token is no good. Whatever else goes wrong may be the network or
    // a busy service, and nobody is signed out for that.
    using QueryFailure = std::function<void(const LQError& error, bool refused)>;
    void queryUser(const LQHTTPAuthToken& token, const LQAccount::Success& success,
                   const QueryFailure& failure);
    void loginWithToken(const LQHTTPAuthToken& token, const LQAccount::Success& success,
                        const LQAccount::Failure& failure);
    void autoLogin();
    void endSession();

    LQPopover& profilePopover();

private:
    void finishLogin(bool automatic);
    void completeRequest(const LQUser* user);
    void installHooks();
    void recordSignIn(const LQAccount::Failure& failure);
    void bindMobile();
    void checkSession();
    void retryLater();

    QPointer<LQModalWindow> loginWindow_;
    bool loginWindowOpen_ = false; // until the request behind it has been answered
    LQAccount::LoginCompletion loginCompletion_;
    QPointer<LQPopover> profilePopover_;
    // Lets autoLogin and checkSession skip a second query for a token that is being asked about
    // already.
    QString queriedToken_; // whose user is being asked for
    bool hooksInstalled_ = false;
    bool bindingMobile_ = false;
    bool watchesNetwork_ = false;
    std::chrono::seconds retryDelay_ = firstRetry;
    QTimer retryTimer_;
};

// The token

void Module::saveToken(const LQHTTPAuthToken& token) {
    // The gateway gets the token whether or not the disk takes it, so a failed write costs the
    // next start its automatic sign-in but not this session.
    gateway().setAuthToken(token.token);
    if (!LQStorage::securityStorageForName(storageName).setObject(QVariant::fromValue(token), tokenKey))
        LQLog(u"Default"_s, u"The sign-in won't outlast this run"_s, LQLogError);
}

void Module::removeToken() {
    gateway().setAuthToken({});
    if (!LQStorage::removeStorageForName(storageName))
        LQLog(u"Default"_s, u"The sign-in could not be removed from the disk"_s, LQLogError);
    retryTimer_.stop();
}

void Module::queryUser(const LQHTTPAuthToken& token, const LQAccount::Success& success,
                       const QueryFailure& failure) {
    queriedToken_ = token.token;
    // An answer counts only while its token does: the user may have signed out, or in as another.
    const auto ends = [this, asked = token.token] {
        // The gateway holds the token in use. If A was asked about and B has been set since, A's
        // answer is dropped, and queriedToken_ is left alone because it may belong to B's query by
        // now.
        const bool counts = gateway().authToken() == asked;
        if (counts)
            queriedToken_.clear();
        return counts;
    };
    const auto failed = [=](const LQError& error, bool refused) {
        if (ends())
            failure(error, refused);
    };
    // Two calls in a row, the user's record and then the membership. LQUser changes only when both
    // have arrived, so nobody sees a user without their membership.
    gateway().GET(
        userService + "getuserinfobyuserid"_L1, {{u"userId"_s, token.userId}},
        [=](const QVariant& user) {
            // If this call fails, the whole query fails, but only a token error counts as refused
            // here. The call before it also takes the API's own refusal as one.
            gateway().GET(
                u"wexo.pelora.vip.vipservice.getuservipinfo"_s, {},
                [=](const QVariant& membership) {
                    if (!ends())
                        return;
                    LQUser::currentUser().updateWithDictionary(
                        LQUser::recordWithMembership(user.toMap(), membership.toMap()));
                    success(LQUser::currentUser());
                },
                [=](const LQError& error) { failed(error, refusesToken(error)); });
        },
        // The API's own no means that there is no such user.
        [=](const LQError& error) { failed(error, refusesToken(error) || isRefusal(error)); });
}

void Module::loginWithToken(const LQHTTPAuthToken& token, const LQAccount::Success& success,
                            const LQAccount::Failure& failure) {
    // This has to come before the query: queryUser drops an answer whose token isn't the one on
    // the gateway.
    saveToken(token);
    queryUser(
        token,
        [=, this](const LQUser& user) {
            // Read before success() runs, since that may close the window. With the window open,
            // requestLogin calls finishLogin after show() has returned; otherwise it is called
            // here. Doing both would announce the sign-in twice.
            const bool windowFinishes = loginWindowOpen_;
            success(user); // closes the window, as a rule
            if (!windowFinishes)
                finishLogin(false);
        },
        [failure](const LQError& error, bool) { failure(error); });
}

// Signing in by itself

void Module::autoLogin() {
    const auto token =
        LQStorage::securityStorageForName(storageName).objectForKey(tokenKey).value<LQHTTPAuthToken>();
    // With nothing stored, value() gives a default token, whose string is empty.
    if (token.token.isEmpty())
        return removeToken();
    // The network may come back while a query for this token is still running.
    if (queriedToken_ == token.token)
        return;
    // The token came from the storage, so only the gateway needs it and saveToken isn't called.
    gateway().setAuthToken(token.token);
    retryTimer_.stop();
    queryUser(
        token,
        [this](const LQUser&) {
            // The next series of failures starts at 30 seconds again.
            retryDelay_ = firstRetry;
            if (loginWindowOpen_)
                dismissLogin(); // which finishes the sign-in
            else
                finishLogin(true);
        },
        [this, token](const LQError&, bool refused) {
            if (!refused)
                return retryLater();
            // Both times are logged in seconds, so an expiry of 1700000000000 ms becomes
            // 1700000000.
            LQTrackLog(u"token-invalid"_s, {{u"expire"_s, token.expiresTime / 1000},
                                            {u"now"_s, QDateTime::currentMSecsSinceEpoch() / 1000.0}});
            removeToken();
        });
}

// A call was refused for its token. It may have been an earlier one, or that call's
// own rule, so the service is asked for the user before anybody is signed out.
void Module::checkSession() {
    // Made from the running session, not from the storage. The expiry of 0 does no harm because
    // queryUser doesn't read it.
    const LQHTTPAuthToken token{gateway().authToken(), LQUser::currentUser().userId(), 0};
    // Several calls can be refused at about the same time. The first starts the query, and the
    // others stop here because queriedToken_ then equals the token in use.
    if (!LQAccount::authorized() || queriedToken_ == token.token)
        return;
    queryUser(
        token, [](const LQUser&) {},
        [this](const LQError&, bool refused) {
            if (refused)
                endSession();
        });
}

void Module::endSession() {
    // The order matters. Without the token, answers still on their way no longer count and can't
    // fill the user again; and the user is emptied before the notification because its receivers
    // read LQUser::currentUser().
    removeToken();
    LQUser::currentUser().updateWithDictionary({});
    platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
}

// When the network is back, and after a while: a slow one never reports a change.
void Module::retryLater() {
    const auto retry = [this] {
        // Someone may have signed in through the window since the retry was set up.
        if (!LQAccount::authorized())
            autoLogin();
    };
    // The monitor and the timer's connection last as long as the module, so they are set up once;
    // repeating this would add another retry to each event.
    if (!std::exchange(watchesNetwork_, true)) {
        gateway().addNetworkMonitor([retry](bool reachable, bool) {
            if (reachable)
                retry();
        });
        retryTimer_.setSingleShot(true);
        connect(&retryTimer_, &QTimer::timeout, this, retry);
    }
    retryTimer_.start(retryDelay_);
    // Doubled after the timer has started, so the first wait is 30 seconds, then 60, 120 and so on
    // to 1920. The next would be 3840 and is cut to 3600, where it stays.
    retryDelay_ = std::min<std::chrono::seconds>(retryDelay_ * 2, longestRetry);
}

// The sign-in window

void Module::requestLogin(LQAccount::LoginCompletion completion) {
    if (LQAccount::authorized()) // by itself in the meantime
        return completion(&LQUser::currentUser(), false, false);
    loginCompletion_ = std::move(completion);
    // The show() of an earlier request is still running further down the stack. This one has only
    // replaced the completion, and the earlier call will answer it when the window closes.
    if (loginWindowOpen_) {
        loginWindow_->activateWindow();
        return;
    }
    if (!loginWindow_) {
        loginWindow_ = new LQModalWindow;
        loginWindow_->setObjectName(u"login"_s);
        loginWindow_->setWindowTitle(u"登录"_s);
        loginWindow_->setContentView(new LQLoginVC);
    }
    loginWindowOpen_ = true;
    // Events go on being handled while this waits, so other requests and the answers to a sign-in
    // arrive during the call; loginWindowOpen_ tells them so.
    loginWindow_->show(); // until it has closed
    loginWindowOpen_ = false;
    // What counts is whether someone is signed in now, not how the window was closed. An automatic
    // sign-in that closed it ends here too, and the completion hears of it before the notification
    // goes out.
    if (LQAccount::authorized()) {
        completeRequest(&LQUser::currentUser());
        finishLogin(false);
    } else {
        completeRequest(nullptr);
    }
    platform::NotificationCenter::defaultCenter().post(LQAccountLoginDismissNotification);
}

void Module::completeRequest(const LQUser* user) {
    // Taken out before it is called, so a completion that asks for another sign-in can store a new
    // one without losing it.
    if (const auto completion = std::exchange(loginCompletion_, {}))
        completion(user, user != nullptr, user == nullptr);
}

void Module::finishLogin(bool automatic) {
    platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
    // Even with 0 ms this runs from the event loop, after the caller has finished.
    QTimer::singleShot(automatic ? 200ms : 0ms, this, [this] {
        recordSignIn([](const LQError&) { LQToast::show(u"签到失败，请重新登录"_s); });
    });
    // The hooks start with the first finished sign-in and stay after signing out, so later
    // sign-ins must not connect them again.
    if (!std::exchange(hooksInstalled_, true))
        installHooks();
}

void Module::recordSignIn(const LQAccount::Failure& failure) {
    const QString userId = LQUser::currentUser().userId();
    if (userId.isEmpty())
        return;
    // If user 1 asked and user 2 is signed in when the answer comes, the answer is dropped,
    // whether good or bad.
    const auto isStillThere = [userId] { return LQUser::currentUser().userId() == userId; };
    gateway().GET(
        u"wexo.pelora.user.misc.taskservice.pelorasignin"_s, {},
        [isStillThere](const QVariant& data) {
            const QVariantMap answer = data.toMap();
            if (isStillThere() && answer[u"isShow"_s].toBool())
                LQToast::show(answer[u"content"_s].toString(), 3);
        },
        [isStillThere, failure](const LQError& error) {
            if (isStillThere())
                failure(error);
        });
}

void Module::installHooks() {
    connect(&platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::didBecomeActive,
            this, [this] {
                if (!LQAccount::authorized())
                    return;
                // Nothing is shown for a failure here, unlike after a sign-in: it is logged, and
                // being offline isn't even that.
                recordSignIn([](const LQError& error) {
                    if (!isOffline(error))
                        LQTrackLog(u"signin-failed"_s, error.details);
                });
            });
    gateway().addErrorHandler([this](const LQError& error) {
        // The exchange stands last, so the flag is set only by an error that matches. It stays set
        // until the binding window has closed, which keeps further such errors from opening a
        // second one. The timer lets this handler return before the window blocks.
        if (error.details[u"errorCode"_s] == u"FAIL_BIZ_GLOBAL_APP_ACTION_ERROR"_s &&
            error.details[u"errorMessage"_s].toString().contains(u"账号未实名认证"_s) &&
            !std::exchange(bindingMobile_, true))
            QTimer::singleShot(0, this, &Module::bindMobile);
        if (refusesToken(error))
            checkSession();
        // Passed on unchanged; this handler only watches.
        return error;
    });
}

void Module::bindMobile() {
    // It can live on the stack because show() returns only when the window has closed, and only
    // then may another be asked for.
    LQModalWindow window;
    window.setContentView(new LQMobileBindingVC);
    window.show();
    bindingMobile_ = false;
}

LQPopover& Module::profilePopover() {
    if (!profilePopover_)
        profilePopover_ = new LQPopover(LQPopover::Transient);
    return *profilePopover_;
}

} // namespace

void LQAccount::checkLoginWithCompletion(LoginCompletion completion) {
    if (authorized())
        return completion(&LQUser::currentUser(), false, false);
    // Left to the event loop, so the blocking window doesn't run inside the caller. Someone may be
    // signed in by then, which is why requestLogin checks again.
    QTimer::singleShot(0, &Module::shared(), [completion = std::move(completion)]() mutable {
        Module::shared().requestLogin(std::move(completion));
    });
}

void LQAccount::dismissLogin() {
    Module::shared().dismissLogin();
}

void LQAccount::autoLogin() {
    Module::shared().autoLogin();
}

void LQAccount::authorizeUser(const QString& account, const QString& password, Success success,
                              Failure failure) {
    gateway().GET(
        userService + "login"_L1,
        {{u"account"_s, account}, {u"password"_s, LQStringUtils::MD5Value(password)}},
        [success = std::move(success), failure](const QVariant& data) {
            // The checks there turn an answer without a token or user id into a failure.
            loginWithToken(LQHTTPAuthToken::fromAnswer(data.toMap()), success, failure);
        },
        failure);
}

void LQAccount::loginWithToken(const LQHTTPAuthToken& token, Success success, Failure failure) {
    if (token.token.isEmpty())
        return failure(missing(u"Required token!"_s));
    if (token.userId.isEmpty())
        return failure(missing(u"Required userId!"_s));
    // Asked for before somebody else signed in.
    if (authorized() && LQUser::currentUser().userId() != token.userId)
        return;
    Module::shared().loginWithToken(token, success, failure);
}

void LQAccount::logout() {
    // Sent while the gateway still has the token, which endSession takes away. The answer isn't
    // awaited: the user is signed out here whatever the service says.
    gateway().GET(u"wexo.nimbara.user.facade.accountservice.logout"_s, {}, {});
    Module::shared().endSession();
}

void LQAccount::showUserInfo(QWidget* view) {
    LQPopover& popover = Module::shared().profilePopover();
    // Made anew for each showing, because the view reads the user only in its constructor.
    popover.setContentView(new LQProfileBriefVC(LQUser::currentUser()));
    popover.showRelativeToRect(view->rect(), view, Qt::BottomEdge);
}

void LQAccount::dismissUserInfo() {
    Module::shared().profilePopover().close();
}
