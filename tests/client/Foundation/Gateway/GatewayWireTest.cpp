/*
 * Pins down what a gateway call looks like on the wire and how its answer is read, without using
 * the network. The first group builds a request from fixed time and trace id through draft and
 * seal, and compares address, headers and signature as settings change. The second feeds status,
 * body or transport failure to WexoExtResponse and follows the result into the errors shown to
 * callers. Settings that matter to the first group live in the fixture, while a few tests of the
 * second touch shared objects and put them back.
 */
#include "Gateway/Call/GatewayWire.h"

#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/Call/VNSDKErrorResponse.h"
#include "Gateway/Call/WexoExtRequest.h"
#include "Gateway/Call/WexoExtResponse.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/Configuration/VNSDKPersistentStorage.h"
#include "Gateway/Configuration/VNSDKUnitManager.h"
#include "Gateway/Login/LoginAdapter.h"
#include "Gateway/Signing/UrlSign.h"

#include <QTemporaryDir>
#include <QUrlQuery>
#include <gmock/gmock.h>

namespace {

// The order of the members matters: the folder has to exist before the files in it, and defaults,
// storage and login before the objects built from them. Destruction runs the other way round, so
// the folder goes last.
struct GatewayWire : testing::Test {
    QTemporaryDir folder;
    platform::UserDefaults defaults{folder.filePath("defaults")};
    VNSDKPersistentStorage storage{folder.filePath("persistent_storage.cache")};
    VNSDKConfiguration configuration{defaults, storage};
    LoginAdapter login;
    VNSDKAccountInfo account{defaults, login};
    VNSDKUnitManager units{defaults};
    WexoExtRequest request{"A.b.C", "1.0"};

    // Draft gathers what the call says and seal makes the request from it. Passing the time and
    // the trace id in keeps the result repeatable.
    HttpRequest compose(double now) {
        return gatewaywire::seal(request,
                                 gatewaywire::draft(request, {now, "trace"}, configuration, account, units));
    }
};

TEST_F(GatewayWire, WritesTheAddress) {
    const QUrl host("https://HOST");
    const auto url = [&](const char* data) { return gatewaywire::url(host, request, {}, data).toEncoded(); };
    // Host and API name are written in lower case. Without query parameters the query begins with
    // a bare &, because data is appended with its separator.
    EXPECT_EQ(url("{}"), "https://host/gw/a.b.c/1.0?&data=%7B%7D");
    EXPECT_EQ(url(R"({"requestStr":"{\"model\":{\"a\":1},\"header\":{}}"})"),
              "https://host/gw/a.b.c/"
              "1.0?&data=%7B%22requestStr%22%3A%22%7B%5C%22model%5C%22%3A%7B%5C%22a%5C%22%3A1%7D"
              "%2C%5C%22header%5C%22%3A%7B%7D%7D%22%7D");
}

TEST_F(GatewayWire, FillsTheHeaders) {
    // The offset is added before the fraction is cut: 1000.5 + 90.7 = 1091.2, sent as 1091.
    // Cutting each number first would give 1090.
    configuration.setTimestampOffset(90.7);
    configuration.setLocation(VNSDKConfiguration::Location{30.25, 120.5});
    configuration.setAppKey("20000001");
    configuration.setDeviceID("device");
    defaults.setValue("cc_av.20000001.4", "5");
    const HttpRequest sent = compose(1000.5);
    // Written out by hand to pin the order of the signed fields. Fields without a value keep their
    // place between the separators. Latitude stands before longitude here, while the x-location
    // header has longitude first. The expected signature is made by UrlSign itself, so this checks
    // what is signed, not how.
    const QByteArray signedText = configuration.zkdid().toUtf8() +
                                  "&&&20000001&99914b932bd37a50b983c5e7c90ae93b&1091&a.b.c&1.0&&&device"
                                  "&30.250000&120.500000&11";

    EXPECT_EQ(QUrlQuery(sent.url).queryItemValue("rnd"), "4c31c8a7485d04afbf9495441ac34721");
    const std::pair<QByteArray, QByteArray> expected[] = {
        {"x-pv", "5.1"},
        {"x-t", "1091"},
        {"x-location", "120.500000%2C30.250000"},
        {"x-features", "11"},
        {"x-cmd-v", "5%7C0"},
        {"x-devid", "device"},
        {"x-c-traceid", "trace"},
        {"x-sid", ""},
        {"Content-Type", "application/x-www-form-urlencoded; charset=utf-8"},
        {"x-sign",
         UrlSign(SigningSecrets::builtIn(), "20000001", UrlSignMode::Composite, signedText, signedText.size())
             .text},
    };
    for (const auto& [name, value] : expected)
        EXPECT_EQ(sent.headers.value(name), value) << name.toStdString();

    // The device id belongs to the app key it was set under, so another key finds none. There is
    // no secret for that key either, which leaves the signature empty but still yields a request.
    configuration.setAppKey("other");
    EXPECT_EQ(configuration.deviceID(), "") << "it was given to another app key";
    EXPECT_EQ(compose(1000.5).headers.value("x-sign"), "") << "nothing to sign with";
}

TEST_F(GatewayWire, MakesTraceIds) {
    // The prefix, the seconds without their fraction, the sequence filled up to four digits as
    // 0042, a 1, and the last number 321.
    EXPECT_EQ(gatewaywire::traceId("ABC", 1500000000.9, 42, 321), "ABC150000000000421321");
    int last = gatewaywire::nextSequence();
    // Ten thousand steps go once around the range from 0 to 9999, so the jump back to 0 is met
    // wherever the counter stood.
    for (int i = 0; i < 10'000; ++i) {
        const int next = gatewaywire::nextSequence();
        ASSERT_EQ(next, last == 9999 ? 0 : last + 1);
        last = next;
    }
}

TEST_F(GatewayWire, AddsWhatGoesWithEveryCall) {
    // Global headers cannot replace the ones the client sets itself, whatever their case: x-sid
    // stays empty without a session and the user agent remains the client's own.
    configuration.setGlobalHeader("X-Sid", "forged");
    configuration.setGlobalHeader("user-agent", "another");
    configuration.setGlobalHeader("x-own", "global");
    configuration.setGlobalHeader("x-extra", "a b");
    // An empty value does not clear a global header set earlier; "a b" is still sent. The
    // application header below behaves alike.
    configuration.setGlobalHeader("x-extra", "");
    configuration.setApplicationHeader("x-app", "all");
    configuration.setApplicationHeader("x-app", "");
    configuration.setGlobalParameter("type", "global");
    configuration.setGlobalParameter("extra", "a&b");
    // For the same name the call's header wins over the global one, but an application header wins
    // over the call's.
    request.headers.set("x-own", "call");
    request.headers.set("x-app", "call");
    request.queryParameters = {{"type", "call"}};
    const HttpRequest sent = compose(1000);

    EXPECT_EQ(sent.headers.value("x-sid"), "");
    EXPECT_TRUE(sent.headers.value("User-Agent").startsWith("WEXOSDK"));
    EXPECT_EQ(sent.headers.value("x-own"), "call");
    EXPECT_EQ(sent.headers.value("x-extra"), "a%20b");
    EXPECT_EQ(sent.headers.value("x-app"), "all");
    // The call's own type replaces the global one, and parameters are encoded on the way into the
    // address.
    EXPECT_TRUE(sent.url.query(QUrl::FullyEncoded).startsWith("type=call&extra=a%26b&rnd="));
}

TEST_F(GatewayWire, ACallMaySpeakForItself) {
    // Takes away the address set for the gateway. The custom host below is given without a scheme
    // and is reached by https.
    configuration.setGateway({});
    account.setValue(VNSDKAccountInfo::Sid, "session");
    account.setValue(VNSDKAccountInfo::UserId, "42");
    request.userId = "7";
    request.channelTag = "tag";
    request.customHost = "other.example:8080";
    request.headers.set("X-PV", "6.0");
    request.priority = true;
    // The session of the account replaces a sid given among the parameters.
    request.parameters = {{"sid", "old"}};
    // Goes into data under a key of its own, next to the ordinary parameters.
    request.priorityData = {{"a", 1}};
    const HttpRequest sent = compose(1000);
    EXPECT_TRUE(sent.url.toString().startsWith("https://other.example:8080/gw/a.b.c/1.0?"));
    EXPECT_EQ(sent.headers.value("x-pv"), "6.0");
    // The user id of the call comes before the 42 of the account.
    EXPECT_EQ(sent.headers.value("x-uid"), "7");
    EXPECT_EQ(sent.headers.value("x-chtag"), "tag");
    // This is 2048 on top of the 11 that a plain call sends.
    EXPECT_EQ(sent.headers.value("x-features"), "2059");
    EXPECT_EQ(QUrlQuery(sent.url).queryItemValue("data", QUrl::FullyDecoded),
              R"({"sid":"session","x-priority-data":{"a":1}})");
}

TEST_F(GatewayWire, SendsWhatTheClientIsSetTo) {
    // Composes a new request on each use, so every check sees the settings as they are at that
    // moment.
    const auto sent = [this](const char* name) { return compose(1000).headers.value(name); };
    configuration.setAppKey("20000001");
    configuration.setSecurityAppKey("secure");
    // The secure key is used just for APIs on the list: an entry for A.b.D leaves A.b.C with the
    // ordinary key.
    configuration.addSecurityApi("A.b.D", "1.0");
    EXPECT_EQ(sent("x-appkey"), "20000001");
    configuration.addSecurityApi("A.b.C", "1.0");
    EXPECT_EQ(sent("x-appkey"), "secure");

    // Switching off https for the whole site takes 1 from the 11.
    configuration.disableAllSiteHttps();
    EXPECT_EQ(sent("x-features"), "10");
    // These two settings together add 36 to the 10. The three calls after the check undo
    // everything and lead back to 11.
    configuration.unableWhiteSecurity();
    configuration.setSupportOpenDrumoOut(true);
    EXPECT_EQ(sent("x-features"), "46");
    configuration.enableWhiteSecurity();
    configuration.setSupportOpenDrumoOut(false);
    configuration.enableAllSiteHttps();
    EXPECT_EQ(sent("x-features"), "11");

    // A value given by the call takes the place of the computed 11 and has 2048 added: 4 becomes
    // 2052.
    request.headers.set("x-features", "4");
    EXPECT_EQ(sent("x-features"), "2052");

    // Three sources by rising rank: the account, the uid of the configuration, and the user id of
    // the call.
    account.setValue(VNSDKAccountInfo::UserId, "42");
    configuration.setUid("7");
    EXPECT_EQ(sent("x-uid"), "7");
    request.userId = "8";
    EXPECT_EQ(sent("x-uid"), "8");

    // The second round shows that, unlike a global header, these marks can be cleared with empty
    // text.
    for (const char* mark : {"m7", ""}) {
        configuration.setDebugId(mark);
        configuration.setTproject(mark);
        EXPECT_EQ(sent("x-debug-id"), mark);
        EXPECT_EQ(QUrlQuery(compose(1000).url).queryItemValue("tproject"), QString(mark));
    }
}

TEST_F(GatewayWire, TestEnvironmentsSpeakPlainHttpUnlessAskedOtherwise) {
    using Environment = VNSDKConfiguration::Environment;
    // Without a fixed address the environment decides where calls go and by which scheme.
    configuration.setGateway({});
    const std::pair<Environment, const char*> schemes[] = {{Environment::PreRelease, "https"},
                                                           {Environment::DailyTest, "http"},
                                                           {Environment::SecondTest, "http"},
                                                           {Environment::Online, "https"}};
    for (const auto& [environment, scheme] : schemes) {
        configuration.setEnvironment(environment);
        EXPECT_EQ(configuration.gateway().scheme(), scheme);
        // The second argument asks for https, which then holds for the test environments too.
        EXPECT_EQ(configuration.gateway({}, true).scheme(), "https");
    }
}

TEST_F(GatewayWire, KeepsAnOlderDeviceIdentifierAsThePreviousOne) {
    defaults.setValue("devicdID key", "old");
    defaults.setValue("device app key", "20000001");
    defaults.setValue("kVNSDKNetworkSDKOldDeviceIdKey", "old");
    // A second configuration is needed because the fixture's own was built before these values
    // were stored.
    VNSDKConfiguration next(defaults, storage);
    next.setAppKey("20000001");
    // The stored id is not taken over as the current one, although the app key is the same. It is
    // kept as the previous id, and its old entry is removed.
    EXPECT_EQ(next.deviceID(), "");
    EXPECT_EQ(next.previousDeviceID(), "old");
    EXPECT_FALSE(defaults.contains("devicdID key"));
}

TEST(WexoExtResponse, ReadsAnyAnswer) {
    const QString wrong = "Wrong_Server_Response";
    // The first entry of ret gives code and message, the second the sub code and its message, and
    // a third is ignored. An entry must be text with exactly one "::" in it. SUCCESS under status
    // 500 keeps its code but does not count as a success.
    const struct {
        QByteArray body;
        int status;
        QString code, message, subCode, subMessage;
        bool succeeded;
    } cases[] = {
        {R"({"ret":["SUCCESS::ok"]})", 200, "SUCCESS", "ok", "", "", true},
        {R"({"ret":["SUCCESS::ok"]})", 500, "SUCCESS", "ok", "", "", false},
        {R"({"ret":["E::m","S::n","x::y"]})", 200, "E", "m", "S", "n", false},
        {R"({"ret":["SUCCESS"]})", 200, wrong, "", "", "", false},
        {R"({"ret":["A::b::c"]})", 200, wrong, "", "", "", false},
        {R"({"ret":[]})", 200, wrong, "", "", "", false},
        {R"({"ret":[5]})", 200, wrong, "", "", "", false},
        {R"(["SUCCESS::ok"])", 200, wrong, "", "", "", false},
        {"<html></html>", 200, wrong, "", "", "", false},
        {"", 200, wrong, "", "", "", false},
    };
    for (const auto& [body, status, code, message, subCode, subMessage, succeeded] : cases) {
        const auto response = WexoExtResponse::from({.status = status, .body = body});
        EXPECT_EQ(response.code, code) << body.toStdString();
        // For an unreadable answer the message is left unchecked, as both sides are then empty.
        EXPECT_EQ(code == wrong ? "" : response.message, message);
        EXPECT_EQ(response.subCode, subCode);
        EXPECT_EQ(response.subMessage, subMessage);
        EXPECT_EQ(response.isSucceed(), succeeded);
        EXPECT_EQ(response.isResponseDataParseError(), code == wrong);
    }
}

TEST(WexoExtResponse, TellsCallAndAnswerInWords) {
    HttpRequest request;
    request.url = QUrl("http://h/gw/a.b/1.0?x=1");
    request.headers.set("x-t", "5");
    // API name and version are not passed in; they are read back from the path of the address,
    // /gw/a.b/1.0.
    const QString text =
        WexoExtResponse::from({.status = 200, .body = R"({"ret":["E::m"]})", .request = request})
            .description();
    // Looks for whole lines wherever they stand, so further lines or another order do not matter.
    for (const char* line :
         {"api name: a.b", "api version: 1.0", "request method: GET", "request headers: x-t=5",
          "error: httpResponseCode: 200 code: E, msg: m, subCode: , subMsg: ", R"(json: {"ret":["E::m"]})"})
        EXPECT_TRUE(text.split("\n").contains(line)) << text.toStdString();
}

TEST(WexoExtResponse, ReadsOnlyTheJsonPartOfALongerBody) {
    const QByteArray json = R"({"ret":["SUCCESS::ok"]})";
    HttpOutcome outcome{.status = 200, .body = json + "something after it"};
    // Without the length header the whole body is parsed, and the text after the JSON makes it
    // unreadable.
    EXPECT_FALSE(WexoExtResponse::from(outcome).isSucceed());
    outcome.headers.set("M-Bin-Length", QByteArray::number(json.size()));
    EXPECT_TRUE(WexoExtResponse::from(outcome).isSucceed());
}

TEST(GatewayErrors, SuccessUnderAFailedStatusIsTheSystemsFailure) {
    const auto error =
        gatewayError(WexoExtResponse::from({.status = 500, .body = R"({"ret":["SUCCESS::ok"]})"}));
    // The error keeps the failed status in its mapping code, 500 followed by the code for the
    // message, and does not repeat the "ok" of the service.
    EXPECT_EQ(error.domain, "WEXOERROR");
    EXPECT_EQ(error.message, "服务竟然出错了");
    EXPECT_EQ(error.details["mappingCode"], "500EO000000");
}

TEST(GatewayErrors, TheirWordsMayBeReplaced) {
    // The table is shared by the whole program. The old one is put back before the checks, so
    // other tests do not see this entry.
    const auto before = std::exchange(mappingCodeTable(), {{"FAIL_SYS_FLOWLIMIT", {"X1", "later"}}});
    const auto error =
        gatewayError(WexoExtResponse::from({.status = 200, .body = R"({"ret":["FAIL_SYS_FLOWLIMIT::m"]})"}));
    mappingCodeTable() = before;
    EXPECT_EQ(error.message, "later");
    // Status 200 followed by X1, the code from the replaced entry.
    EXPECT_EQ(error.details["mappingCode"], "200X1");
}

TEST(GatewayErrors, TellTransportFailures) {
    const auto timeout = gatewayError(WexoExtResponse::from({.failure = HttpOutcome::Failure::TimedOut}));
    EXPECT_EQ(timeout.domain, "WEXOERROR");
    EXPECT_EQ(timeout.message, "网络连接超时");
    // Begins with 0 because no HTTP status ever arrived. The status code in the details is the
    // number of the failure instead, 2 for a timeout.
    EXPECT_EQ(timeout.details["mappingCode"], "0IEC10001");
    EXPECT_EQ(timeout.details["responseStatusCode"], 2);

    // Positive and negative numbers lead to the same few codes: 2 and -2560 are both timeouts, 3
    // and -5002 an expired session. Numbers of no special kind, such as -9999, end as FAIL_DRUMO.
    const std::pair<int, const char*> codes[] = {
        {2, "vnsdk request timeout"},
        {3, "FAIL_SYS_SESSION_EXPIRED"},
        {4, "302跳转次数过多"},
        {9, "FAIL_DRUMO"},
        {10011, "FAIL_DRUMO"},
        {-1900, "vnsdk request not network"},
        {-2560, "vnsdk request timeout"},
        {-5002, "FAIL_SYS_SESSION_EXPIRED"},
        {-3860, "FAIL_DRUMO"},
        {-9999, "FAIL_DRUMO"},
    };
    for (const auto& [failure, code] : codes) {
        const auto response = WexoExtResponse::from({.failure = HttpOutcome::Failure(failure)});
        EXPECT_EQ(response.code, code) << failure;
        // Just the codes that begin with "vnsdk" count as network errors; an expired session or
        // too many redirects do not.
        EXPECT_EQ(response.isNetworkError(), QByteArray(code).startsWith("vnsdk")) << failure;
    }
}

TEST(VNSDKErrorResponse, KnowsItsKind) {
    // A numeric code is turned into text, so later comparisons need to handle one form only.
    const auto numbered = VNSDKErrorResponse::modelWithJSON({{"code", 26}, {"raw", QVariantMap{{"a", 1}}}});
    EXPECT_EQ(numbered.errorCode, "26");
    EXPECT_EQ(numbered.raw, (QVariantMap{{"a", 1}}));
    EXPECT_TRUE(numbered.isAuthenticationError());
    EXPECT_FALSE(numbered.isWEXOAuthenticationError());

    VNSDKConfiguration::shareInstance().setCustomErrorMessage("later");
    const auto expired = VNSDKErrorResponse::from(WexoExtResponse::withoutSession(false));
    // The message sits in the shared configuration and is cleared at once, before any check. The
    // response made in between has already taken it up.
    VNSDKConfiguration::shareInstance().setCustomErrorMessage({});
    EXPECT_EQ(expired.msg, "later");
    // The custom message replaces msg alone; the error meant for the interface keeps its own
    // words.
    EXPECT_EQ(expired.uikitError.message, "服务竟然出错了");
    EXPECT_TRUE(expired.isInvalidSIDError());
    EXPECT_EQ(expired.mappingCode, "200ES10003");
    // The sub code alone does not make it this kind of error while the main code is a different
    // one.
    EXPECT_FALSE(
        VNSDKErrorResponse::modelWithJSON({{"code", "other"}, {"sub_code", "responsedataishtmlOrscript"}})
            .isResponseDataIsHtmlOrScriptError());
}

} // namespace
