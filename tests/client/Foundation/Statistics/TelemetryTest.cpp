#include "GatewayFixture.h"

#include "Statistics/CrashReport/LQCrashReport.h"
#include "Statistics/Telemetry/Dictionary/TelemetryDictionary.h"
#include "Statistics/Telemetry/VNRestSendService.h"
#include "Statistics/Telemetry/VNRestUtils.h"
#include "Telemetry.h"
#include "platform/CrashRecorder.h"
#include "platform/SerialQueue.h"

#include <QDir>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

#include <csignal>
#include <future>
#include <unistd.h>

namespace {

QByteArray allBytesFourTimes() {
    QByteArray bytes;
    for (int i = 0; i < 1024; ++i)
        bytes.append(char(i));
    return bytes;
}

TEST(TelemetryPackage, HasTheServicesForm) {
    EXPECT_EQ(telemetry::package("S||", "T", allBytesFourTimes())->toHex(),
              "0000af5c0000000000140008000000000000000000000000000078bbe4c9fe1063600eaea961600c010006c101a4");
    EXPECT_EQ(telemetryDictionary().size(), 1024);
    EXPECT_EQ(telemetryDeviceIdentifier("00:1A:2B:3C:4D:5E"), "7eea0b498f9cc0f7fc6b3eff0aab3fa973a5e491");
    EXPECT_EQ(telemetry::traceLine({.page = {}, .id = 7}, 1'500'000'000'999),
              "2017-07-14 10:40:00||1500000000999||ZK||7||-||-||-||-");
    const QVariantMap nested{{"list", QVariantList{1, "b"}}, {"map", QVariantMap{{"a", 1}}}, {"n", 2.5}};
    EXPECT_TRUE(telemetry::traceLine({.page = {}, .id = 7, .properties = nested}, 0)
                    .endsWith(R"(||list=[1,"b"],map={"a":1},n=2.5)"));
}

TEST(VNRestUtils, ReadAndCompareTexts) {
    EXPECT_EQ(VNRestUtils::convertCSVToDict("a=1,=2,b,c=,d=x=y,a=3"),
              (QVariantMap{{"a", "3"}, {"d", "x=y"}}));
    const std::pair<const char*, qint32> codes[] = {{"", 0}, {"a", 97}, {"abc", 96354}, {"歌", -26}};
    for (const auto& [text, code] : codes)
        EXPECT_EQ(VNRestUtils::hashCode(text), code) << text;
    const struct {
        quint32 packed;
        const char* system;
        int order;
    } versions[] = {
        {40300, "4.3", 0}, {50140, "5.14", 0}, {110000, "11.0", 0}, {40300, "4.2", -1}, {40300, "5.0", 1}};
    for (const auto& [packed, system, order] : versions)
        EXPECT_EQ(VNRestUtils::compareSystemVersion(packed, system), order) << packed << system;
}

TEST(TelemetryPackage, RefusesWhatDoesNotFit) {
    const auto fits = [](const QString& trace) {
        return telemetry::package("S||", trace, telemetryDictionary()).has_value();
    };
    EXPECT_TRUE(fits(QString(32'765, 'a')));
    EXPECT_FALSE(fits(QString(32'766, 'a')));
}

struct Reports : GatewayFixture {
    Reports() {
        qputenv("PELORA_SERVICE", QByteArray::fromStdString(service_.baseUrl()));
        telemetry.reset();
        QDir(LQCrashReport::folder()).removeRecursively();
        QDir().mkpath(LQCrashReport::folder());
    }
    ~Reports() override {
        qunsetenv("PELORA_SERVICE");
        for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
            signal(fault, SIG_DFL);
    }

    static QString path(const QString& name) { return LQCrashReport::folder() + '/' + name; }
    static void write(const QString& name, const QByteArray& content) {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    static bool isThere(const QString& name) { return QFile::exists(path(name)); }

    // Reports are sent one after the other; waits until the last was answered.
    void reportUntil(const std::function<bool()>& done) {
        LQCrashReport::reportCrash();
        ASSERT_TRUE(QTest::qWaitFor(done, 10'000));
    }

    service::Telemetry& telemetry = service_.telemetry();
};

TEST_F(Reports, AreSentOnceTheServiceTakesThem) {
    const QString old = "Pelora音乐_2018-07-19-120000_host.crash";
    const QString recent = "Pelora音乐_2018-07-20-120000_host.crash";
    const QString other = "other_2026-01-01-120000_host.crash";
    const QString undated = "Pelora音乐.crash";
    for (const QString& name : {old, recent, other, undated})
        write(name, "report " + name.toUtf8());

    telemetry.setAnswer(R"({"success":"busy"})");
    reportUntil([&] { return telemetry.events().size() == 2; });
    EXPECT_TRUE(isThere(recent)) << "refused, so kept";

    telemetry.reset();
    reportUntil([&] { return !isThere(recent) && !isThere(undated); });
    ASSERT_EQ(telemetry.events().size(), 2u);
    EXPECT_TRUE(isThere(old));
    EXPECT_TRUE(isThere(other));

    const service::TelemetryEvent event = telemetry.events()[0];
    EXPECT_EQ(event.session.size(), 30) << "29 separators";
    EXPECT_EQ(event.trace.mid(2, 2), QStringList({"PeloraMac", "61006"}));
    EXPECT_THAT(service_.requests("/rest/ur").at(0).target,
                testing::StartsWith("/rest/ur?ak=73960814&av=1.0&c=Statistic%40"));
}

TEST_F(Reports, OtherEventsAreSentInTheBackground) {
    QCoreApplication::setApplicationVersion("7.0.6");
    VNRestSendService::shareInstance().configBasicParamWithVNConfiguration(
        {.appkey = "20000001", .appVersion = {}, .channel = {}, .usernick = {}});
    VNRestSendService::shareInstance().sendLogAsync({.page = {}, .id = 7});
    ASSERT_TRUE(QTest::qWaitFor([&] { return !telemetry.events().empty(); }));
    EXPECT_EQ(telemetry.events()[0].trace.mid(2, 2), QStringList({"ZK", "7"}));
    EXPECT_EQ(telemetry.events()[0].session[13], "7.0.6");
    EXPECT_EQ(VNRestSendService::shareInstance().obtainConfiguration()->appkey, "20000001");

    const QUrl url(QString::fromStdString(service_.baseUrl() + "/rest/ur?other"));
    const QUrl form(QString::fromStdString(service_.baseUrl() + "/form"));
    service_.server().Post("/form", [](const auto& request, auto& response) {
        response.set_content(request.get_param_value("a") + request.get_param_value("d"), "text/plain");
    });
    auto answer = std::async(std::launch::async, [&] {
        EXPECT_TRUE(VNRestSendService::shareInstance().sendLog("a", {{"b", 1}}));
        EXPECT_EQ(postTelemetryForm(form, {{"a", "b&c"}, {"d", "歌"}}), "b&c歌");
        return VNRestSendService::shareInstance().sendLogWithUrl(url, {.page = {}, .id = 8});
    });
    EXPECT_TRUE(answer.get().contains("success"));
    EXPECT_EQ(telemetry.events()[1].trace.mid(3), QStringList({"19999", "a", "-", "-", "b=1"}));
    EXPECT_EQ(service_.requests("/rest/ur").back().target, "/rest/ur?other");
}

TEST_F(Reports, OneUnderWayHoldsUpNothingElse) {
    auto& service = VNRestSendService::shareInstance();
    EXPECT_FALSE(service.configBasicParamWithVNConfiguration({}));
    EXPECT_TRUE(service.configBasicParamWithVNConfiguration(
        {.appkey = "20000001", .appVersion = {}, .channel = {}, .usernick = {}}));
    QTcpServer server; // answers when the test says so
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    qputenv("PELORA_SERVICE", "http://127.0.0.1:" + QByteArray::number(server.serverPort()));
    auto sent = std::async(std::launch::async, [&] { return service.sendLogSync({.page = {}, .id = 7}); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return server.hasPendingConnections(); }));
    EXPECT_TRUE(service.obtainConfiguration());
    EXPECT_EQ(sent.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    server.close();
    delete server.nextPendingConnection();
    EXPECT_FALSE(sent.get());
}

TEST_F(Reports, TooLongForAPackageStayWithoutARequest) {
    QByteArray noise(100'000, '\0');
    quint32 state = 1;
    for (char& byte : noise)
        byte = char((state = state * 1664525 + 1013904223) >> 24);
    write("Pelora音乐_a.crash", noise);
    write("Pelora音乐_b.crash", "short");
    reportUntil([&] { return !isThere("Pelora音乐_b.crash"); });
    EXPECT_TRUE(isThere("Pelora音乐_a.crash"));
    EXPECT_EQ(service_.requests("/rest/ur").size(), 1u);
}

TEST_F(Reports, UnreadableOnesStayUnsent) {
    const QString unreadable = "Pelora音乐_a.crash";
    write(unreadable, "secret");
    QFile::setPermissions(path(unreadable), {});
    if (QFile(path(unreadable)).open(QIODevice::ReadOnly))
        GTEST_SKIP() << "this user reads everything";
    write("Pelora音乐_b.crash", "readable");
    reportUntil([&] { return !isThere("Pelora音乐_b.crash"); });
    EXPECT_TRUE(isThere(unreadable));
    EXPECT_EQ(telemetry.events().size(), 1u);
}

int fillStack(int depth) {
    volatile char frame[4096];
    frame[0] = char(depth);
    return depth < 0 ? 0 : fillStack(depth + 1) + frame[0]; // the stack ends before the numbers
}

TEST_F(Reports, AWorkersStackOverflowLeavesOneToo) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // workers don't survive a fork
    EXPECT_EXIT(
        {
            platform::recordCrashes(LQCrashReport::folder(), "Pelora音乐");
            platform::runInBackground([] { fillStack(0); });
            pause();
        },
        testing::KilledBySignal(SIGSEGV), "");
    EXPECT_EQ(LQCrashReport::reportsToSend(LQCrashReport::folder()).size(), 1);
}

TEST_F(Reports, AFaultOfThisRunIsSentByTheNext) {
    EXPECT_EXIT(
        {
            platform::recordCrashes(LQCrashReport::folder(), "Pelora音乐");
            raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "");
    const QStringList left = LQCrashReport::reportsToSend(LQCrashReport::folder());
    ASSERT_EQ(left.size(), 1);
    QFile file(left[0]);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray report = file.readAll();
    EXPECT_THAT(report.toStdString(), testing::HasSubstr("Signal: 11"));

    reportUntil([&] { return !file.exists(); });
    ASSERT_EQ(telemetry.events().size(), 1u);
    const QByteArray packed = QByteArray::fromBase64(telemetry.events()[0].trace[4].toLatin1());
    EXPECT_EQ(packed, telemetry::gzip(report));
    EXPECT_TRUE(packed.startsWith("\x1f\x8b"));
}

} // namespace
