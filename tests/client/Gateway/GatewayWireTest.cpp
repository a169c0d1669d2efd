#include "Call/GatewayWire.h"

#include "Call/GatewayErrors.h"
#include "Call/WexoExtRequest.h"
#include "Call/WexoExtResponse.h"
#include "Configuration/VNSDKAccountInfo.h"
#include "Configuration/VNSDKConfiguration.h"
#include "Configuration/VNSDKPersistentStorage.h"
#include "Configuration/VNSDKUnitManager.h"

#include <QTemporaryDir>
#include <QUrlQuery>
#include <gmock/gmock.h>

namespace {

struct GatewayWire : testing::Test {
    QTemporaryDir folder;
    platform::UserDefaults defaults{folder.filePath("defaults")};
    VNSDKPersistentStorage storage{folder.filePath("persistent_storage.cache")};
    VNSDKConfiguration configuration{defaults, storage};
    VNSDKAccountInfo account{defaults};
    VNSDKUnitManager units{defaults};
    WexoExtRequest request{"A.b.C", "1.0"};

    HttpRequest compose(double now) {
        return gatewaywire::seal(request,
                                 gatewaywire::draft(request, {now, "trace"}, configuration, account, units));
    }
};

TEST_F(GatewayWire, WritesTheAddress) {
    const QUrl host("https://HOST");
    const auto url = [&](const char* data) { return gatewaywire::url(host, request, {}, data).toEncoded(); };
    EXPECT_EQ(url("{}"), "https://host/gw/a.b.c/1.0?&data=%7B%7D");
    EXPECT_EQ(url(R"({"requestStr":"{\"model\":{\"a\":1},\"header\":{}}"})"),
              "https://host/gw/a.b.c/"
              "1.0?&data=%7B%22requestStr%22%3A%22%7B%5C%22model%5C%22%3A%7B%5C%22a%5C%22%3A1%7D"
              "%2C%5C%22header%5C%22%3A%7B%7D%7D%22%7D");
}

TEST_F(GatewayWire, FillsTheHeaders) {
    configuration.setTimestampOffset(90.7);
    configuration.setLocation(VNSDKConfiguration::Location{30.25, 120.5});
    configuration.setAppKey("20000001");
    configuration.setDeviceID("device");
    defaults.setValue("cc_av.20000001.4", "5");
    const HttpRequest sent = compose(1000.5);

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
    };
    for (const auto& [name, value] : expected)
        EXPECT_EQ(sent.headers.value(name), value) << name.toStdString();
    EXPECT_EQ(sent.headers.value("x-sign").size(), 50);

    configuration.setAppKey("other");
    EXPECT_EQ(configuration.deviceID(), "") << "it was given to another app key";
    EXPECT_EQ(compose(1000.5).headers.value("x-sign"), "") << "nothing to sign with";
}

TEST_F(GatewayWire, MakesTraceIds) {
    EXPECT_EQ(gatewaywire::traceId("ABC", 1500000000.9, 42, 321), "ABC150000000000421321");
    int last = gatewaywire::nextSequence();
    for (int i = 0; i < 10'000; ++i) {
        const int next = gatewaywire::nextSequence();
        ASSERT_EQ(next, last == 9999 ? 0 : last + 1);
        last = next;
    }
}

TEST_F(GatewayWire, TakesOverAnOlderSessionOnce) {
    account.setSid("sid");
    account.setUserId("42");
    EXPECT_FALSE(defaults.value("kVNSDKNetworkSDKSid").toByteArray().contains("sid"));

    const VNSDKAccountInfo next(defaults);
    EXPECT_EQ(next.userId(), "42");
    EXPECT_EQ(next.sid(), "");
    EXPECT_FALSE(defaults.contains("kVNSDKNetworkSDKSid"));
    EXPECT_EQ(VNSDKAccountInfo(defaults).userId(), "");
}

TEST(WexoExtResponse, ReadsAnyAnswer) {
    const QString wrong = "Wrong_Server_Response";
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
        EXPECT_EQ(code == wrong ? "" : response.message, message);
        EXPECT_EQ(response.subCode, subCode);
        EXPECT_EQ(response.subMessage, subMessage);
        EXPECT_EQ(response.isSucceed(), succeeded);
    }
}

TEST(WexoExtResponse, ReadsOnlyTheJsonPartOfALongerBody) {
    const QByteArray json = R"({"ret":["SUCCESS::ok"]})";
    HttpOutcome outcome{.status = 200, .body = json + "something after it"};
    EXPECT_FALSE(WexoExtResponse::from(outcome).isSucceed());
    outcome.headers.set("M-Bin-Length", QByteArray::number(json.size()));
    EXPECT_TRUE(WexoExtResponse::from(outcome).isSucceed());
}

TEST(GatewayErrors, TellTransportFailures) {
    const auto timeout = gatewayError(WexoExtResponse::from({.failure = HttpOutcome::Failure::TimedOut}));
    EXPECT_EQ(timeout.domain, "WEXOERROR");
    EXPECT_EQ(timeout.message, "网络连接超时");
    EXPECT_EQ(timeout.details["mappingCode"], "0IEC10001");
    EXPECT_EQ(timeout.details["responseStatusCode"], 2);
}

} // namespace
