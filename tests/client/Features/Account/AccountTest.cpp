/*
 * Tests the account from the parsing of a user record to the end of a session. The first tests
 * feed LQUser dictionaries directly; the others sign in through the fixture's service and then
 * hold back, break or refuse answers to see whether user, stored token and notifications still
 * agree. A network failure must keep the token, while a refusal by the service must drop it. The
 * last tests cover the modal windows for signing in and for binding a mobile number, which must
 * not pile up.
 */
#include "AccountFixture.h"

#include "Base/Core/LQLogFactory.h"
#include "platform/Reachability.h"

using platform::Reachability;
using service::GatewayAnswer;

namespace {

// These names lack the "wexo." prefix because callsOf() adds it; faults and prepared answers have
// to add it themselves.
const std::string userService = "nimbara.user.facade.pelorauserservice.";
const std::string userInfo = userService + "getuserinfobyuserid";
const std::string daily = "pelora.user.misc.taskservice.pelorasignin";

// Going through none first makes the second signal a return of the network rather than a repeat of
// the same state.
void networkReturns() {
    emit Reachability::instance().changed(Reachability::Network::none);
    emit Reachability::instance().changed(Reachability::Network::broadband);
}

} // namespace

TEST(LQUser, IsWhatTheServiceSays) {
    LQUser user;
    // Values come as numbers or as strings: the userId 7 reads back as "7", and a vipExpire of
    // 1500 as 1.5.
    user.updateWithDictionary({{"userId", 7}, {"vipExpire", 1500}, {"visits", "66"}, {"vipGrade", 40}});
    EXPECT_TRUE(user.isLogin());
    EXPECT_EQ(user.userId(), "7");
    EXPECT_EQ(user.vipExpire(), 1.5);
    EXPECT_TRUE(user.isMusician() && user.isTalent() && user.hasIdentify());
    EXPECT_FALSE(user.isOfficial() || user.isStar());
    EXPECT_TRUE(user.isVip() && user.isUlvoOrvix());
    EXPECT_FALSE(user.isSuperVip() || user.isTryingVip());
    // An update replaces the whole record instead of merging into it. The new dictionary has no
    // userId, so the user no longer counts as signed in, and the membership is gone too.
    user.updateWithDictionary({{"nickName", "nobody"}, {"userLevel", 3}});
    EXPECT_FALSE(user.isLogin() || user.isVip() || user.isMusician());
    EXPECT_TRUE(user.hasIdentify());
    user.updateWithDictionary({});
    EXPECT_TRUE(user.source().isEmpty());
}

TEST(LQUser, TakesTheExpiryOfTheMembershipThatCounts) {
    const QVariantList grades{QVariantMap{{"grade", 10}, {"gmtExpireLong", 1000.0}},
                              QVariantMap{{"grade", 30}, {"gmtExpireLong", 3000.0}}};
    // The expiry is that of the entry whose grade equals the membership's: grade 30 takes 3000,
    // not the 1000 of grade 10. Grade 40 has no entry and gives 0 rather than the old 5. Without
    // isVip the record keeps its own 5 and 1.
    const struct {
        QVariantMap membership;
        double expire;
        int grade;
    } cases[] = {{{{"isVip", true}, {"grade", 30}, {"vipGradeVOs", grades}}, 3000, 30},
                 {{{"isVip", true}, {"grade", 40}, {"vipGradeVOs", grades}}, 0, 40},
                 {{{"isVip", false}, {"grade", 30}, {"vipGradeVOs", grades}}, 5, 1}};
    for (const auto& [membership, expire, grade] : cases) {
        const QVariantMap record =
            LQUser::recordWithMembership({{"vipExpire", 5}, {"vipGrade", 1}}, membership);
        EXPECT_EQ(record["vipExpire"].toDouble(), expire);
        EXPECT_EQ(record["vipGrade"], grade);
    }
}

class Account : public AccountFixture {};

TEST_F(Account, SignsInWithAPasswordThatNobodyElseLearns) {
    // Gathers every message, whatever its level or source, so that the whole sign-in can be
    // searched for secrets afterwards.
    struct Log : LQLogger {
        void log(quint64, const QString&, const char*, const char*, quint64,
                 const QString& message) override {
            text += message;
        }
        QString text;
    };
    const auto log = std::make_shared<Log>();
    LQLogFactory::sharedInstance().setSystemLogger(log);
    LQLogFactory::sharedInstance().setSystemLogLevel(LQLogDebug);

    // As every client of the service does: of "中文" only the first two bytes.
    for (const auto& [password, digest] : {std::pair("中文", "ae61d9e0233416d209f46c41d589967f"),
                                           {"secret", "5eb65d433a752f20d1da4eb86c784c8a"}}) {
        EXPECT_EQ(signIn(plainUser, password), "账号或密码错误");
        // The last login call is the one just made, so each round checks its own digest.
        EXPECT_EQ(gateway_.calls("wexo." + userService + "login").back().model["password"], digest);
    }
    EXPECT_FALSE(LQAccount::authorized());
    EXPECT_EQ(signIn(plainUser), "");
    EXPECT_EQ(LQUser::currentUser().nickname(), "渡口的猫");
    const LQHTTPAuthToken token = storedToken();
    EXPECT_EQ(token.userId, LQUser::currentUser().userId());
    EXPECT_GT(token.expiresTime, 0);
    EXPECT_EQ(manager_.authToken(), token.token);
    // This request follows the sign-in by itself and may arrive after signIn() has returned, hence
    // the wait.
    EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(daily) == 1; }));
    EXPECT_EQ(userChanges, 1) << "no window was there to finish it";

    // An empty log would pass the search below without proving anything.
    EXPECT_FALSE(log->text.isEmpty());
    for (const QString& secret : {QString("5ebe2294"), token.token})
        EXPECT_FALSE(log->text.contains(secret));
    // The log factory is shared by the whole process, so level and logger are put back for the
    // tests that follow.
    LQLogFactory::sharedInstance().setSystemLogLevel(LQLogError);
    LQLogFactory::sharedInstance().setSystemLogger(std::make_shared<LQConsoleLogger>());

    LQAccount::logout();
    EXPECT_FALSE(LQAccount::authorized());
    EXPECT_EQ(storedToken(), LQHTTPAuthToken());
    EXPECT_EQ(userChanges, 2);
}

TEST_F(Account, RefusesATokenThatNamesNobody) {
    QStringList messages;
    // The first token lacks its text, the second its userId. Both errors are expected without any
    // waiting, so the refusal has to come within the call.
    for (const LQHTTPAuthToken& token : {LQHTTPAuthToken{"", "7"}, LQHTTPAuthToken{"abc", ""}})
        LQAccount::loginWithToken(token, {}, [&](const LQError& error) { messages << error.message; });
    EXPECT_EQ(messages, QStringList({"Required token!", "Required userId!"}));
    EXPECT_EQ(storedToken(), LQHTTPAuthToken());
}

TEST_F(Account, DropsAnswersOfAnEarlierSignIn) {
    // The delay holds the answer back until the logout is done; clearing the faults then lets it
    // go.
    service_.setFault("/gw/wexo." + userInfo, {.delay = std::chrono::minutes(1)});
    bool answered = false;
    // One handler serves for success and for failure, as neither may be called once the sign-in is
    // out of date.
    const auto answer = [&](const auto&) { answered = true; };
    LQAccount::authorizeUser(member, "pelora", answer, answer);
    EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(userInfo) > 0; }));
    LQAccount::logout();
    service_.clearFaults(); // now it comes
    QTest::qWait(300);
    EXPECT_FALSE(answered);
    EXPECT_FALSE(LQAccount::authorized());

    // Nor does the first to ask take the place of whoever was quicker.
    const std::string login = userService + "login";
    // Only one login is held back, so the second sign-in gets through while the first still waits.
    service_.setFault("/gw/wexo." + login, {.delay = std::chrono::minutes(1), .times = 1});
    // This test has already called login once, so the wait needs a count to compare with or it
    // would end at once.
    const size_t before = callsOf(login);
    LQAccount::authorizeUser(plainUser, "pelora", answer, answer);
    EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(login) > before; }));
    EXPECT_EQ(signIn(member), "");
    const LQHTTPAuthToken token = storedToken();
    service_.clearFaults();
    QTest::qWait(300);
    EXPECT_FALSE(answered);
    EXPECT_TRUE(LQUser::currentUser().isSuperVip());
    EXPECT_EQ(storedToken(), token);
}

TEST_F(Account, StaysSignedInWhileOnlyTheNetworkFails) {
    ASSERT_EQ(signIn(plainUser), "");
    const LQHTTPAuthToken token = storedToken();
    // As after a start: the token is there, the user isn't.
    LQUser::currentUser().updateWithDictionary({});
    // Being static, the counter can be used by the handler without a capture, so the handler holds
    // nothing that ends with this test.
    static int failures = 0; // that the client has heard of
    manager_.addErrorHandler([](const LQError& error) {
        ++failures;
        return error;
    });
    // Returns how many user info requests came since the last call. With 3 counted before and 4
    // now, it gives 1. Unless told otherwise it first waits for a new failure, so that the attempt
    // is over before it is counted.
    auto attempts = [this, before = size_t(0), heard = failures](bool fail = true) mutable {
        EXPECT_TRUE(!fail || QTest::qWaitFor([&] { return failures > heard; }));
        QTest::qWait(50); // for one too many
        heard = failures;
        const size_t all = callsOf(userInfo);
        return all - std::exchange(before, all);
    };
    // Takes the requests of the sign-in out of the count, so that the next result is about
    // autoLogin() alone.
    attempts(false);
    service_.setFault("/gw/wexo." + userInfo, {.status = 503});
    LQAccount::autoLogin();
    EXPECT_EQ(attempts(), 1);
    // Repeated failures must neither end the retries nor multiply them: each return of the network
    // brings exactly one request.
    for (int time = 0; time < 10; ++time) {
        networkReturns();
        EXPECT_EQ(attempts(), 1) << "attempt " << time;
    }
    // An answer that breaks off is a network failure as well, and the token has to outlast it.
    service_.setFault("/gw/wexo." + userInfo, {.cutAfter = 5});
    networkReturns();
    attempts();
    EXPECT_EQ(storedToken(), token);

    service_.clearFaults();
    userChanges = 0;
    networkReturns();
    EXPECT_TRUE(QTest::qWaitFor([&] { return LQAccount::authorized(); }));
    EXPECT_EQ(userChanges, 1);
    networkReturns();
    // The count still includes the request that has just succeeded, so at most 1 means that the
    // last return of the network added none.
    EXPECT_LE(attempts(false), 1) << "somebody is signed in";
}

TEST_F(Account, ForgetsATokenThatTheServiceRefuses) {
    for (const char* code : {"FAIL_SYS_ILLEGAL_ACCESS_TOKEN", "USER_GONE"}) {
        ASSERT_EQ(signIn(plainUser), "");
        // With the user emptied but the token kept, autoLogin() has to ask the service who the
        // token belongs to.
        LQUser::currentUser().updateWithDictionary({});
        gateway_.answerNext("wexo." + userInfo, GatewayAnswer::failure(code, "no"));
        LQAccount::autoLogin();
        EXPECT_TRUE(QTest::qWaitFor([] { return storedToken() == LQHTTPAuthToken(); })) << code;
        // The manager holds a copy of its own, which must go together with the stored one.
        EXPECT_EQ(manager_.authToken(), "");
    }

    // That there is no membership to tell of says nothing of the token.
    ASSERT_EQ(signIn(plainUser), "");
    LQUser::currentUser().updateWithDictionary({});
    gateway_.answerNext("wexo.pelora.vip.vipservice.getuservipinfo",
                        GatewayAnswer::failure("FAIL_BIZ_X", "no"));
    LQAccount::autoLogin();
    // The failed attempt isn't repeated by itself here, so each round of the wait announces the
    // network again until a sign-in succeeds. That it can succeed shows that the token was kept.
    EXPECT_TRUE(QTest::qWaitFor([] {
        networkReturns();
        return LQAccount::authorized();
    }));
}

TEST_F(Account, EndsWithItsSessionAtTheService) {
    ASSERT_EQ(signIn(plainUser), "");
    const std::string api = "wexo.nimbara.fav.songfavoriteservice.favoritesong";
    const GatewayAnswer refusal = GatewayAnswer::failure("FAIL_SYS_ILLEGAL_ACCESS_TOKEN", "no");
    // Makes an unrelated request fail as if the token were no longer valid, which leads the client
    // to ask for the user info again.
    const auto refuse = [&] {
        gateway_.answerNext(api, refusal);
        EXPECT_TRUE(call(QString::fromStdString(api), {{"songId", 1001}}).error);
    };
    const size_t asked = callsOf(userInfo);
    refuse();
    EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(userInfo) > asked; }));
    // Leaves time for the answer to arrive, since the user must still be signed in after it and
    // not just before.
    QTest::qWait(100);
    EXPECT_TRUE(LQAccount::authorized()) << "the service still knows the user";

    userChanges = 0;
    // Prepared before refuse(), because that call sets off the user info request that is to be
    // refused.
    gateway_.answerNext("wexo." + userInfo, refusal);
    refuse();
    EXPECT_TRUE(QTest::qWaitFor([] { return !LQAccount::authorized(); }));
    EXPECT_EQ(storedToken(), LQHTTPAuthToken());
    EXPECT_EQ(userChanges, 1);
}

TEST_F(Account, AsksForSignInOnceAndTellsWhatCameOfIt) {
    QStringList heard;
    // The three digits tell whether there is a user, whether the sign-in happened now, and whether
    // it was cancelled. So "001" is a cancelled request, and "100" a user who was signed in
    // already.
    const auto ask = [&](const QString& name) {
        LQAccount::checkLoginWithCompletion([&, name](const LQUser* user, bool now, bool cancelled) {
            heard << QString("%1 %2%3%4").arg(name).arg(user != nullptr).arg(now).arg(cancelled);
        });
    };
    // Both requests share one window, and the later completion takes the place of the earlier:
    // only "second" is heard.
    ask("first");
    ask("second");
    EXPECT_TRUE(heard.isEmpty());
    inNextWindow([](QWidget& window) { QTest::keyClick(&window, Qt::Key_Escape); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return !heard.isEmpty(); }));
    EXPECT_EQ(heard, QStringList("second 001"));
    EXPECT_FALSE(loginWindow());

    // Closed by hand while the answer is on its way.
    service_.setFault("/gw/wexo." + userInfo, {.delay = std::chrono::minutes(1)});
    ask("third");
    // The window is dismissed before the held answer arrives, so the completion hears of a
    // cancellation although the sign-in goes on.
    inNextWindow([](QWidget&) {
        LQAccount::authorizeUser(
            plainUser, "pelora", [](const LQUser&) { LQAccount::dismissLogin(); }, [](const LQError&) {});
        LQAccount::dismissLogin();
    });
    ASSERT_TRUE(QTest::qWaitFor([&] { return heard.size() == 2; }));
    EXPECT_EQ(heard.last(), "third 001");
    EXPECT_EQ(userChanges, 0);
    service_.clearFaults();
    // Once released, the answer still signs the user in without its window, and the change is
    // announced once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return LQAccount::authorized(); }));
    EXPECT_EQ(userChanges, 1);
    ask("signed in");
    EXPECT_EQ(heard.last(), "signed in 100") << "within the call";
}

TEST_F(Account, BindsAMobileNumberInOneWindow) {
    ASSERT_EQ(signIn(unverifiedUser), "");
    const auto favorite = [&] {
        return call("wexo.nimbara.fav.songfavoriteservice.favoritesong", {{"songId", 1001}});
    };
    QString texts;
    // The texts are read before closing, as the window may not be there to read afterwards.
    inNextWindow([&](QWidget& window) {
        texts = textsOf(window);
        window.close();
    });
    // Together with the call below, four requests run into the missing number, yet a single window
    // has to do for them all.
    for (int time = 0; time < 3; ++time)
        manager_.GET("wexo.nimbara.fav.songfavoriteservice.favoritesong", {{"songId", 1001}}, {});
    EXPECT_TRUE(favorite().error);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !texts.isEmpty(); }));
    EXPECT_TRUE(texts.contains("绑定手机号"));
    // The one prepared action is used up by now, so a second window would stay open and be found
    // here.
    QTest::qWait(100);
    EXPECT_FALSE(QApplication::activeModalWidget());
}
