/*
 * Sends API calls by name through the fixture's call() and checks both ends: the Outcome handed
 * back and the request that the fixture's gateway recorded. A test first says how the gateway
 * answers, with setHandler() for every call of a name or answerNext() for just one, and only then
 * calls. The cases cover the happy path, repeated sending after a refusal, the sorting of errors,
 * error handlers, notifications and what may reach the log. Configuration, log and account are
 * shared by the whole process, so a test that changes them affects those after it.
 */
#include "GatewayFixture.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

using service::GatewayAnswer;
using service::GatewayCall;

class LQHTTPManagerTest : public GatewayFixture {};

TEST_F(LQHTTPManagerTest, CallsAnApiAndReceivesItsInnerData) {
    // The handler is registered in lower case and the call below says Music.Hello, so the name has
    // to be lowered on its way into the address.
    gateway_.setHandler("music.hello", [](const GatewayCall& call) {
        return GatewayAnswer::success(QJsonObject{{"greeting", "你好 " + call.model["name"].toString()}});
    });
    // The & in the value would split the query in two if the arguments weren't encoded.
    const Outcome outcome = call("Music.Hello", {{"name", "Ann & Bob"}});
    ASSERT_TRUE(outcome.data);
    EXPECT_EQ(outcome.data->toMap().value("greeting"), "你好 Ann & Bob");

    const GatewayCall sent = gateway_.calls("music.hello").at(0);
    EXPECT_EQ(sent.version, "1.0");
    EXPECT_EQ(sent.client["appVersion"], "5000000");
    EXPECT_EQ(sent.client["platformId"], "macApp");
    EXPECT_FALSE(sent.client.contains("accessToken"));
    EXPECT_EQ(header(sent, "x-features"), "11");
    // What follows rnd= differs from call to call, so only the start of the address can be
    // compared.
    EXPECT_THAT(service_.requests("/gw/").at(0).target,
                testing::StartsWith("/gw/music.hello/1.0?type=originaljson&rnd="));
}

TEST_F(LQHTTPManagerTest, ReachesTheMusic) {
    const QString lists = "wexo.nimbara.music.list.collectservice.";
    // The id in this answer is what the next two calls work on, so the three have to run in this
    // order.
    const int list = call(lists + "createcollect", {{"title", "远行"}}).data->toMap()["listId"].toInt();
    call(lists + "addsongs", {{"listId", list}, {"songIds", QVariantList{1002, 1009}}});
    const auto songs = call(lists + "getcollectsongs", {{"listId", list}}).data->toMap()["songs"].toList();
    ASSERT_EQ(songs.size(), 2);
    EXPECT_EQ(songs[1].toMap()["songName"], "山那边的邮差");
}

TEST_F(LQHTTPManagerTest, AnswersWithoutDataGiveNone) {
    GatewayAnswer answer = GatewayAnswer::success();
    answer.data = {};
    gateway_.answerNext("a.b", answer);
    const Outcome outcome = call("a.b");
    ASSERT_TRUE(outcome.data);
    // Success without data is an engaged optional holding an invalid QVariant, which callers must
    // tell from an empty optional, the sign of an error.
    EXPECT_FALSE(outcome.data->isValid());
}

TEST_F(LQHTTPManagerTest, AWrongClockIsMendedOnce) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(1); });
    // With the gateway an hour ahead the first sending is refused. The client takes over the
    // gateway's time and sends once more, so x-t grows by 3600, give or take the two seconds the
    // test may lose.
    gateway_.setClockAhead(std::chrono::hours(1));
    EXPECT_TRUE(call("a.b").data);

    const auto calls = gateway_.calls("a.b");
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_NEAR(std::stol(header(calls[1], "x-t")) - std::stol(header(calls[0], "x-t")), 3600, 2);
    // 2059 is 11 + 2048: a repeated call differs from a first one by a single added bit.
    EXPECT_EQ(header(calls[1], "x-features"), "2059");
    for (const char* name : {"x-sign", "x-c-traceid"})
        EXPECT_NE(header(calls[0], name), header(calls[1], name)) << name;

    // The corrected time is kept, so this call adds one sending to the two above. Were it
    // forgotten, there would be four.
    EXPECT_TRUE(call("a.b").data) << "the next call has the right time at once";
    EXPECT_EQ(gateway_.calls("a.b").size(), 3u);
}

TEST_F(LQHTTPManagerTest, RefusedAgainTheCallFails) {
    // The answer names the present time, so correcting the clock changes nothing and the gateway
    // refuses the repeated call too. This shows that the client stops after one repeat.
    const auto expired =
        GatewayAnswer::failure("FAIL_SYS_REQUEST_EXPIRED", "old",
                               {{"systime", QString::number(QDateTime::currentSecsSinceEpoch())}});
    // The second column is how often the call goes out. A refusal for its time is worth a repeat
    // only if the answer tells the right time, hence 1 in the third row.
    const struct {
        GatewayAnswer answer;
        size_t sent;
    } cases[] = {
        {expired, 2},
        {GatewayAnswer::failure("FAIL_SYS_SESSION_EXPIRED", "who"), 2},
        {GatewayAnswer::failure("FAIL_SYS_REQUEST_EXPIRED", "no time given"), 1},
        {GatewayAnswer::failure("NO_SONG", "没有"), 1},
    };
    for (const auto& [answer, sent] : cases) {
        // Drops the handler and the recorded calls of the row before. Otherwise the second row
        // would count 2 + 2 sendings.
        gateway_.reset();
        gateway_.setHandler("a.b", [answer](const GatewayCall&) { return answer; });
        const Outcome outcome = call("a.b");
        // Lets events that are still queued run, so that a second callback gets its chance before
        // they are counted.
        QTest::qWait(0);
        EXPECT_TRUE(outcome.error);
        EXPECT_EQ(outcome.callbacks, 1);
        EXPECT_EQ(gateway_.calls("a.b").size(), sent) << answer.results[0].toStdString();
    }
}

TEST_F(LQHTTPManagerTest, TellsFailuresApart) {
    // Codes that begin with FAIL_SYS_, and UNKNOWN_FAIL_CODE, hide the gateway's text behind a
    // general message and get a mapping code, with 200EO000000 for those that have none of their
    // own. The rest keep the gateway's text and have no mapping code. IOS_SYS_NO_NETWORK shows
    // that SYS further inside a code doesn't count.
    const struct {
        QString answered, domain;
        int code;
        QString message, mapping;
    } cases[] = {
        {"FAIL_SYS_ILEGEL_SIGN", "WEXOERROR", -900000, "服务竟然出错了", "200ES10011"},
        {"FAIL_SYS_QOVAUTH_FAILED", "WEXOERROR", -900000, "服务竟然出错了", "200ES10020"},
        {"UNKNOWN_FAIL_CODE", "WEXOERROR", -900000, "服务竟然出错了", "200ES40000"},
        {"FAIL_SYS_X", "WEXOERROR", -900000, "服务竟然出错了", "200EO000000"},
        {"NO_SONG", "WEXOBIZERROR", -900001, "没有", ""},
        {"IOS_SYS_NO_NETWORK", "WEXOBIZERROR", -900001, "没有", ""},
    };
    for (const auto& [answered, domain, code, message, mapping] : cases) {
        gateway_.answerNext("a.b", GatewayAnswer::failure(answered, "没有"));
        const Outcome outcome = call("a.b");
        // An assertion, not an expectation, because the lines below dereference the error.
        ASSERT_TRUE(outcome.error) << answered.toStdString();
        EXPECT_EQ(outcome.error->domain, domain);
        EXPECT_EQ(outcome.error->code, code);
        EXPECT_EQ(outcome.error->message, message);
        EXPECT_EQ(outcome.error->details["errorCode"], answered);
        EXPECT_EQ(outcome.error->details["mappingCode"].toString(), mapping);
        EXPECT_EQ(outcome.error->details["json"].toMap()["api"], "a.b");
    }
}

TEST_F(LQHTTPManagerTest, AnyStatusIsAnAnswerButNotSuccess) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(1); });
    // The handler would answer with success, so the failure can come only from the status. Both
    // give the same errorCode, and responseStatusCode tells them apart.
    for (const int status : {419, 500}) {
        service_.setFault("/gw/", {.status = status});
        const Outcome outcome = call("a.b");
        ASSERT_TRUE(outcome.error);
        EXPECT_EQ(outcome.error->details["errorCode"], "Wrong_Server_Response");
        EXPECT_EQ(outcome.error->details["responseStatusCode"], status);
    }
}

TEST_F(LQHTTPManagerTest, WithoutANetworkTheErrorSaysSo) {
    // ASSERT_TRUE returns from the lambda alone, so the test goes on with its second case even if
    // the first has no error.
    const auto expectNoNetwork = [](const Outcome& outcome) {
        ASSERT_TRUE(outcome.error);
        EXPECT_EQ(outcome.error->domain, "LQNetwork");
        EXPECT_EQ(outcome.error->code, 1);
        EXPECT_EQ(outcome.error->message, "网络未连接/网络异常，请检查网络设置");
    };
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success("a long answer"); });
    // The answer breaks off midway here, while further down no connection comes about at all.
    // Callers get the same error for both.
    service_.setFault("/gw/", {.cutAfter = 20});
    expectNoNetwork(call("a.b"));

    configuration().setGateway(QUrl("http://127.0.0.1:1")); // where nobody listens
    expectNoNetwork(call("a.b"));
}

TEST_F(LQHTTPManagerTest, HandlersSeeFailuresInTurn) {
    // A handler gets the error by value and returns it, and the next one works on what was
    // returned. That is why the second can append to the first one's text.
    manager_.addErrorHandler([](LQError error) {
        error.details["seen"] = "first";
        return error;
    });
    manager_.addErrorHandler([](LQError error) {
        error.details["seen"] = error.details["seen"].toString() + ", second";
        return error;
    });
    gateway_.answerNext("a.b", GatewayAnswer::failure("NO", "no"));
    EXPECT_EQ(call("a.b").error->details["seen"], "first, second");
}

TEST_F(LQHTTPManagerTest, CommandsOfTheGatewayAreAnnounced) {
    QObject observer;
    QStringList heard;
    // Two of the four names must stay silent. They are observed so that a wrong announcement would
    // show up in the list.
    for (const char* name :
         {"kXCommand", "VNNotificationDemoteOn", "kXCommandN", "VNNotificationWSConfigOn"}) {
        platform::NotificationCenter::defaultCenter().addObserver(
            &observer, name, [&](const platform::Notification& notification) {
                heard += notification.name + "=" + notification.userInfo["command"].toString();
            });
    }
    GatewayAnswer answer = GatewayAnswer::success();
    answer.headers.emplace("wexo-x-command_n", "7");
    gateway_.answerNext("a.b", answer);
    call("a.b");
    // One header leads to two announcements in this order, both delivered by the time call() has
    // returned.
    EXPECT_EQ(heard, QStringList({"kXCommandN=7", "VNNotificationWSConfigOn=7"}));
}

TEST_F(LQHTTPManagerTest, NoLogHoldsATokenOrSession) {
    // Gathers the text of all messages. The mutex is there because messages may be logged from
    // several threads.
    struct Recorder : LQLogger {
        std::mutex mutex;
        QString text;
        void log(quint64, const QString&, const char*, const char*, quint64,
                 const QString& message) override {
            const std::lock_guard lock(mutex);
            text += message + '\n';
        }
    };
    const auto recorder = std::make_shared<Recorder>();
    LQLogFactory& log = LQLogFactory::sharedInstance();
    log.setSystemLogger(recorder);
    log.setSystemLogLevel(LQLogDebug);

    // Token and session id both contain the word secret, so one search at the end covers the two.
    manager_.setAuthToken("secret-token");
    VNSDKAccountInfo::shareInstance().setValue(VNSDKAccountInfo::Sid, "secret-session");
    gateway_.answerNext("a.b", GatewayAnswer::failure("NO", "no"));
    call("a.b");
    const GatewayCall sent = gateway_.calls("a.b").at(0);
    // The first call failed by the gateway's answer, and this one fails for want of a connection,
    // so both kinds of failure get logged.
    configuration().setGateway(QUrl("http://127.0.0.1:1"));
    call("a.b");
    VNSDKAccountInfo::shareInstance().setValue(VNSDKAccountInfo::Sid, {});
    log.setSystemLogLevel(LQLogError);
    log.setSystemLogger(std::make_shared<LQConsoleLogger>());

    // Shows that both values really went out. Without that, their absence from the log would prove
    // nothing.
    EXPECT_EQ(sent.client["accessToken"], "secret-token");
    EXPECT_EQ(header(sent, "x-sid"), "secret-session");
    EXPECT_THAT(recorder->text.toStdString(), testing::HasSubstr("a.b")) << "the failures are logged";
    EXPECT_THAT(recorder->text.toStdString(), testing::Not(testing::HasSubstr("secret")));
}
