/*
 * Checks how calls that need a session wait for a sign-in, go out after it or fail with it. The
 * login module below ends a sign-in only when the test calls signIn() or finish, so a test can
 * look at the calls while they wait. LoginTest puts that module into the shared LoginAdapter and
 * sends through the shared WexoService, counting successes and failures. The tests after it use
 * adapters and account stores of their own, the latter with defaults in a temporary folder, so
 * they leave no session behind.
 */
#include "GatewayFixture.h"

#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/Call/WexoService.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Login/LoginAdapter.h"
#include "platform/NotificationCenter.h"

#include <QTemporaryDir>

using service::GatewayAnswer;
using service::GatewayCall;

namespace {

// Signs in when the test says so.
struct LoginModule : LoginProtocol {
    // A session is valid as long as its map isn't empty, so clearing the map is all that logout()
    // and markInvalidLogin() need to do.
    bool isValidLogin() const override { return !session.isEmpty(); }
    QVariantMap currentSession() const override { return session; }
    // Only notes what was asked and keeps the callback. The sign-in stays under way until the test
    // calls it.
    void loginWithLoginOption(int option, const QVariantMap& extraInfo, Finished finished) override {
        options.append(option);
        lastInfo = extraInfo;
        finish = std::move(finished);
    }
    bool isProcessingLogin() const override { return bool(finish); }
    void logout() override { session.clear(); }
    void markInvalidLogin() override { session.clear(); }
    // Keeps the older session as it was handed over, for the test to compare.
    void storeSessionWithLoginResult(const QVariantMap& older) override { taken = older; }

    // The session has to be in place before finish runs, because that sends the waiting calls,
    // which carry its sid. A sign-in must have been started, as calling an empty finish would
    // throw.
    void signIn(const QString& sid) {
        session = {{"sid", sid}, {"userId", 42}, {"nick", "Ann"}};
        finish(LoginOutcome::SignedIn);
    }

    QVariantMap session, taken, lastInfo;
    QList<int> options;
    Finished finish;
};

class LoginTest : public GatewayFixture {
protected:
    LoginTest() {
        LoginAdapter::sharedInstantce().setCustomLoginModule(module_);
        gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    }
    // The adapter outlives the test, so the module is taken out again. Otherwise later tests would
    // find it still signed in.
    ~LoginTest() override { LoginAdapter::sharedInstantce().setCustomLoginModule(nullptr); }

    // Sends a call that needs a session. The option goes on to the login module, and 0 means that
    // the call would rather fail than ask for a sign-in. The request is returned so that a test
    // can cancel it or change its callbacks.
    std::shared_ptr<WexoExtRequest> send(int option = 1) {
        auto request = std::make_shared<WexoExtRequest>("a.b", "1.0");
        request->needsSession = true;
        request->sessionExpiredOption = option;
        request->succeeded = [this](const WexoExtResponse&) { ++succeeded_; };
        request->failed = [this](const WexoExtResponse& response) { failures_.append(response); };
        WexoService::getInstance().send(request);
        return request;
    }
    // Counts successes and failures together from the start of the test, so each later wait has to
    // name the new total.
    bool waitForOutcomes(int count) {
        return QTest::qWaitFor([&] { return succeeded_ + failures_.size() >= count; });
    }

    std::shared_ptr<LoginModule> module_ = std::make_shared<LoginModule>();
    int succeeded_ = 0;
    QList<WexoExtResponse> failures_;
};

TEST_F(LoginTest, CallsWaitForOneSignInAndGoOut) {
    send(2);
    send();
    send()->cancel();
    // Three calls led to one sign-in, and its option is that of the call that started it.
    EXPECT_EQ(module_->options, QList<int>{2});
    module_->signIn("s1");
    // The cancelled third call reports nothing, so two outcomes are all there will be.
    ASSERT_TRUE(waitForOutcomes(2));
    EXPECT_EQ(succeeded_, 2);
    const auto calls = gateway_.calls("a.b");
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_EQ(header(calls[0], "x-sid"), "s1");
    EXPECT_EQ(header(calls[0], "x-uid"), "42");
    // The calls waited but hadn't gone out before, so they carry the 11 of a first sending, not
    // the 2059 of a repeated one.
    EXPECT_EQ(header(calls[0], "x-features"), "11");
}

TEST_F(LoginTest, ACancelledSignInFailsThemTogether) {
    auto first = send();
    // Replacing the callback after sending works because callbacks don't run within send() itself.
    first->failed = [this](const WexoExtResponse& response) {
        failures_.append(response);
        send(); // asks for the next sign-in, and must not wait for the one that is over
    };
    send();
    module_->finish(LoginOutcome::Cancelled);
    ASSERT_TRUE(waitForOutcomes(2));
    for (const WexoExtResponse& response : failures_) {
        EXPECT_TRUE(response.isLoginCancel);
        EXPECT_EQ(response.code, "FAIL_SYS_SESSION_EXPIRED");
        EXPECT_EQ(gatewayError(response).details["mappingCode"], "200ES10003");
    }
    EXPECT_TRUE(gateway_.calls("a.b").empty());

    // The second request for a sign-in comes from the call sent inside the failure callback. Had
    // that call joined the sign-in just cancelled, there would be one entry here, and the call
    // would fail with the others.
    EXPECT_EQ(module_->options.size(), 2);
    module_->signIn("s1");
    // Three outcomes are the two failures from before and this one success.
    ASSERT_TRUE(waitForOutcomes(3));
    EXPECT_EQ(succeeded_, 1);
}

TEST_F(LoginTest, AnExpiredSessionIsRenewed) {
    // The client takes this session for valid, so the call goes out and learns of the expiry only
    // from the gateway.
    module_->session = {{"sid", "old"}, {"nick", "Ann"}};
    GatewayAnswer expired = GatewayAnswer::failure("FAIL_SYS_SESSION_EXPIRED", "old");
    expired.headers = {{"S", "kicked"}};
    gateway_.answerNext("a.b", expired);
    send();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !module_->options.isEmpty(); }));
    // The module is told whose session ended and why: the nick of the old session, the S header of
    // the refusal and the name of the call.
    EXPECT_EQ(module_->lastInfo["long_nick"], "Ann");
    EXPECT_EQ(module_->lastInfo["S_STATUS"], "kicked");
    EXPECT_EQ(module_->lastInfo["apiName"], "a.b");
    EXPECT_EQ(gateway_.calls("a.b").size(), 1u);

    module_->signIn("new");
    ASSERT_TRUE(waitForOutcomes(1));
    EXPECT_EQ(succeeded_, 1);
    EXPECT_EQ(header(gateway_.calls("a.b").back(), "x-sid"), "new");
    EXPECT_EQ(header(gateway_.calls("a.b").back(), "x-features"), "2059");

    gateway_.answerNext("a.b", expired);
    // The same refusal with option 0 ends in a failure, and the module isn't asked a second time.
    send(0); // doesn't want a sign-in
    ASSERT_TRUE(waitForOutcomes(2));
    EXPECT_EQ(failures_.size(), 1);
    EXPECT_EQ(module_->options.size(), 1);
}

TEST_F(LoginTest, TheModuleTellsWhoCalls) {
    auto& service = WexoService::getInstance();
    // The id is a number here and text in the configuration. It gets there through userChanged(),
    // which is therefore called after each change of the session.
    module_->session = {{"userId", 42}};
    service.userChanged();
    EXPECT_EQ(configuration().uid(), "42");
    module_->logout();
    service.userChanged();
    EXPECT_EQ(configuration().uid(), "");
}

TEST_F(LoginTest, ALateRefusalDoesNotEndTheNextSession) {
    module_->session = {{"sid", "old"}};
    gateway_.answerNext("a.b", GatewayAnswer::failure("FAIL_SYS_SESSION_EXPIRED", "old"));
    send();
    // The refusal is about the old session, but by the time it arrives there is a new one. The
    // call must be repeated with that, without a sign-in and without markInvalidLogin(), which
    // would clear the new session.
    module_->session = {{"sid", "new"}}; // while the call is under way
    ASSERT_TRUE(waitForOutcomes(1));
    EXPECT_EQ(succeeded_, 1);
    EXPECT_TRUE(module_->options.isEmpty());
    EXPECT_EQ(module_->session["sid"], "new");
}

TEST_F(LoginTest, WithoutAWayToSignInTheCallFails) {
    // There is a module, but the option forbids a sign-in. The next call would allow one but finds
    // no module. Both fail without going out.
    send(0);
    LoginAdapter::sharedInstantce().setCustomLoginModule(nullptr);
    send();
    EXPECT_TRUE(failures_.isEmpty()) << "a callback ran within the call";
    ASSERT_TRUE(waitForOutcomes(2));
    EXPECT_EQ(failures_.size(), 2);
    EXPECT_TRUE(gateway_.calls("a.b").empty());
}

// The module keeps the sign-in open, so every further attempt has to join those waiting.
TEST(LoginAdapter, LetsOnlySoManyWait) {
    LoginAdapter adapter;
    const auto module = std::make_shared<LoginModule>();
    adapter.setCustomLoginModule(module);
    const auto attempt = [&] { return adapter.tryLogin(1, {}, [](LoginOutcome) {}); };
    EXPECT_EQ(attempt(), LoginAdapter::Attempt::Started);
    // One started and 255 waiting make 256, which is the limit. The attempt after the loop would
    // be the 257th.
    for (int i = 1; i < 256; ++i)
        ASSERT_EQ(attempt(), LoginAdapter::Attempt::Waiting);
    EXPECT_EQ(attempt(), LoginAdapter::Attempt::Impossible);
}

TEST(LoginAdapter, CanSignInOverAValidSession) {
    LoginAdapter adapter;
    const auto module = std::make_shared<LoginModule>();
    module->session = {{"sid", "s1"}};
    adapter.setCustomLoginModule(module);
    EXPECT_EQ(adapter.tryLogin(1, {}, {}), LoginAdapter::Attempt::AlreadyValid);
    // The last argument asks for a sign-in even though the session is valid, which without it
    // gives AlreadyValid.
    EXPECT_EQ(adapter.tryLogin(1, {}, {}, true), LoginAdapter::Attempt::Started);
    EXPECT_TRUE(adapter.isProcessingLogin());
    adapter.logout();
    EXPECT_FALSE(adapter.isValidLogin());
}

TEST(VNSDKAccountInfo, HandsAnOlderSessionOverOnce) {
    const QTemporaryDir folder;
    platform::UserDefaults defaults(folder.filePath("defaults"));
    LoginAdapter login;
    const auto module = std::make_shared<LoginModule>();
    QObject observer;
    bool isAnnounced = false;
    platform::NotificationCenter::defaultCenter().addObserver(&observer, "kVNSDKLoginSuccessNotifation",
                                                              [&](const auto&) { isAnnounced = true; });
    // No module is set yet, so the values stay with this object and its defaults, as the older
    // session that the next object finds.
    VNSDKAccountInfo before(defaults, login);
    before.setValue(VNSDKAccountInfo::Sid, "sid");
    before.setValue(VNSDKAccountInfo::UserId, "42");
    before.setValue(VNSDKAccountInfo::LoginToken, "token");
    // Cookies are set as JSON text and reach the module as a list.
    before.setValue(VNSDKAccountInfo::Cookies, R"(["c=1"])");
    // The session id must not lie readable in the stored value.
    EXPECT_FALSE(defaults.value("kVNSDKNetworkSDKSid").toByteArray().contains("sid"));

    login.setCustomLoginModule(module);
    // The handover happens in the constructor, so the module has to be in place before this line.
    const VNSDKAccountInfo next(defaults, login);
    EXPECT_EQ(module->taken, (QVariantMap{{"sid", "sid"},
                                          {"userId", "42"},
                                          {"autoLoginToken", "token"},
                                          {"cookies", QVariantList{"c=1"}}}));
    // This object still knows the user, but the session id now belongs to the module, whose
    // session is empty at this point.
    EXPECT_EQ(next.userId(), "42");
    EXPECT_EQ(next.sid(), "");
    EXPECT_FALSE(defaults.contains("kVNSDKNetworkSDKSid"));
    module->session = {{"sid", "new"}};
    EXPECT_EQ(next.sid(), "new") << "what isn't set here, the module knows";
    // A further object finds nothing in the defaults any more, so the older session isn't handed
    // over twice.
    EXPECT_EQ(VNSDKAccountInfo(defaults, login).userId(), "");
    EXPECT_TRUE(QTest::qWaitFor([&] { return isAnnounced; })); // and not in the next test
}

TEST(VNSDKAccountInfo, AnnouncesSignInAndSignOut) {
    const QTemporaryDir folder;
    platform::UserDefaults defaults(folder.filePath("defaults"));
    LoginAdapter login;
    VNSDKAccountInfo account(defaults, login);
    QObject observer;
    QStringList heard;
    for (const char* name : {"kVNSDKLoginSuccessNotifation", "kVNSDKLogoutNotifation"}) {
        platform::NotificationCenter::defaultCenter().addObserver(
            &observer, name, [&](const platform::Notification& notification) { heard += notification.name; });
    }
    account.setValue(VNSDKAccountInfo::UserId, "42");
    // Setting the same user again is no new sign-in, so the list at the end holds a single
    // announcement of one.
    account.setValue(VNSDKAccountInfo::UserId, "42");
    ASSERT_TRUE(QTest::qWaitFor([&] { return !heard.isEmpty(); }));
    // The sign-in has been heard by now, so the order of the two announcements is certain.
    // Clearing the account still leaves the user id, as the last line checks.
    account.clearAccountInfo();
    ASSERT_TRUE(QTest::qWaitFor([&] { return heard.size() > 1; }));
    EXPECT_EQ(heard, QStringList({"kVNSDKLoginSuccessNotifation", "kVNSDKLogoutNotifation"}));
    EXPECT_EQ(account.userId(), "42");
}

} // namespace
