/*
 * Tests the life of a call in WexoService: sending, waiting for a place, timeout, cancelling,
 * repeating, redirects and uploads. Answers come from the fixture's gateway, from routes added to
 * its HTTP server or, where single connections matter, from a bare TCP server. Callbacks arrive
 * while the test runs the event loop, so a test sends, waits with qWaitFor and then compares. Six
 * calls are under way at a time and the others wait, which several tests use to fill all places.
 * Tests that add filters or handlers build a service of their own, so that the shared one stays as
 * it was.
 */
#include "GatewayFixture.h"

#include "Gateway/Call/WexoService.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Configuration/VNSDKPersistentStorage.h"
#include "Gateway/Configuration/VNSDKUnitManager.h"
#include "Gateway/Transport/MultipartForm.h"
#include "Gateway/VNSDKConfigurationHelper.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

#include <future>
#include <semaphore>

using namespace std::chrono_literals;
using service::GatewayAnswer;
using service::GatewayCall;

// Gives each test one request whose callbacks count into callbacks_. Only a failure writes code_,
// so an empty code_ after a callback means success. Tests that send several calls copy these
// callbacks to the other requests.
class WexoServiceTest : public GatewayFixture {
protected:
    WexoServiceTest() {
        request_->succeeded = [this](const WexoExtResponse&) { ++callbacks_; };
        request_->failed = [this](const WexoExtResponse& response) {
            ++callbacks_;
            code_ = response.code;
        };
    }

    std::shared_ptr<WexoExtRequest> request_ = std::make_shared<WexoExtRequest>("a.b", "1.0");
    int callbacks_ = 0;
    QString code_;
};

TEST_F(WexoServiceTest, ACancelledCallStaysSilent) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    WexoService::getInstance().send(request_);
    request_->cancel();
    // The next call's answer comes after the cancelled one's would have.
    EXPECT_TRUE(call("a.b").data);
    EXPECT_EQ(callbacks_, 0);

    // The callback is set again before the second sending, so that the test doesn't depend on
    // whether cancel() kept it.
    request_->succeeded = [this](const WexoExtResponse&) { ++callbacks_; };
    WexoService::getInstance().send(request_);
    EXPECT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; })) << "sent anew it is a call like any other";
}

TEST_F(WexoServiceTest, ACallThatIsSentAgainStartsOver) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    WexoService::getInstance().send(request_);
    // Sending the same object again replaces the sending under way, so there is one callback for
    // the two. The further call below gives a surplus one time to arrive.
    WexoService::getInstance().send(request_);
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; }));
    EXPECT_TRUE(call("a.b").data);
    EXPECT_EQ(callbacks_, 1);
}

TEST_F(WexoServiceTest, ASilentServerIsATimeout) {
    // The delay is far longer than the 50 ms the request allows, so no answer can come first.
    service_.setFault("/gw/", {.delay = 2s});
    request_->timeout = std::chrono::milliseconds(50);
    WexoService::getInstance().send(request_);
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; }));
    EXPECT_EQ(code_, "vnsdk request timeout");
}

TEST_F(WexoServiceTest, AllThatIsUnderWayCanBeEnded) {
    service_.setFault("/gw/", {.delay = 2s});
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    std::vector<std::shared_ptr<WexoExtRequest>> calls; // more than go out at a time
    for (int i = 0; i < 8; ++i) {
        calls.push_back(std::make_shared<WexoExtRequest>("a.b", "1.0"));
        // Both callbacks are the one that stores the code, so a call that got through after all
        // would leave its own code instead of the timeout.
        calls.back()->succeeded = calls.back()->failed = request_->failed;
        WexoService::getInstance().send(calls.back());
    }
    // Unlike cancel() on a request, which is silent, this reports a failure for each call,
    // including those still waiting for a place.
    WexoService::getInstance().cancelAll();
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ == 8; }));
    EXPECT_EQ(code_, "vnsdk request timeout");
}

TEST_F(WexoServiceTest, CallsGrowOldOnlyOnTheirWay) {
    service_.setFault("/gw/", {.delay = 400ms});
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    // With six places, 43 calls are seven full rounds and one call more. Eight rounds of 400 ms
    // take 3.2 s, longer than the 3 s each call allows, so the last would fail if its time ran
    // while it waited.
    constexpr int calls = 43; // eight rounds
    for (int i = 0; i < calls; ++i) {
        const auto call = std::make_shared<WexoExtRequest>("a.b", "1.0");
        call->timeout = 3s;
        call->succeeded = request_->succeeded;
        call->failed = request_->failed;
        WexoService::getInstance().send(call);
    }
    // The usual five seconds of qWaitFor could be too short on a slow machine.
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ == calls; }, 30'000));
    EXPECT_EQ(code_, "");
}

TEST_F(WexoServiceTest, NoCallCanBeAnsweredFromAnothersCache) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    constexpr int calls = 100;
    for (int i = 0; i < calls; ++i) {
        const auto call = std::make_shared<WexoExtRequest>("a.b", "1.0");
        call->succeeded = request_->succeeded;
        WexoService::getInstance().send(call);
    }
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ == calls; }));
    // The calls are alike, so their addresses differ only by what the client adds. The set drops
    // duplicates, and 100 entries mean that no two were the same.
    std::set<std::string> addresses;
    for (const auto& request : service_.requests("/gw/a.b"))
        addresses.insert(request.target);
    EXPECT_EQ(addresses.size(), calls);
}

TEST_F(WexoServiceTest, ASilentServiceIsWaitedForOnce) {
    // The handler owns the semaphore too, because it may still be blocked in acquire() on the
    // service's thread when the test ends.
    const auto end = std::make_shared<std::counting_semaphore<>>(0);
    gateway_.setHandler("slow", [end](const GatewayCall&) {
        end->acquire();
        return GatewayAnswer::success();
    });
    for (int i = 0; i < 7; ++i) {
        const auto call = std::make_shared<WexoExtRequest>("slow", "1.0");
        // The first six take all the places for two seconds. The seventh allows just 200 ms, and
        // has to fail without ever having reached the gateway.
        call->timeout = i < 6 ? 2000ms : 200ms;
        call->failed = request_->failed;
        WexoService::getInstance().send(call);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return callbacks_ == 7; }, 30'000));
    EXPECT_EQ(code_, "vnsdk request timeout");
    EXPECT_EQ(gateway_.calls("slow").size(), 6u) << "the seventh's time was over before its turn came";
    // Lets the blocked handlers go, or the service's threads would hang in them.
    end->release(7);
}

// Some servers end an idle connection with a status, which the next request on it would
// take for its answer.
TEST_F(WexoServiceTest, AServersGoodbyeIsNoAnswer) {
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    QList<QTcpSocket*> fresh; // asked for the first time
    int connections = 0;
    // The length is stated, so the client knows where the answer ends without the connection being
    // closed, and can keep it for the next request.
    const auto answer = [](QTcpSocket* socket, const QByteArray& status, const QByteArray& body) {
        socket->write("HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) +
                      "\r\n\r\n" + body);
    };
    QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
        QTcpSocket* socket = server.nextPendingConnection();
        ++connections;
        // Each connection has a greeted flag of its own, which lives in the lambda and therefore
        // has to be mutable.
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [&, socket, greeted = false]() mutable {
            const QByteArray request = socket->readAll();
            if (!request.endsWith("\r\n\r\n"))
                return;
            // The first request on a connection sets the flag and goes on. A second one gets the
            // status of a server that has given up on an idle connection, and the connection is
            // closed.
            if (std::exchange(greeted, true)) {
                answer(socket, "408 Request Time-out", "");
                socket->disconnectFromHost();
                return;
            }
            fresh << socket;
            // The first request is held back until a second connection is open. If it were
            // answered at once, the client could send both requests over the same one.
            if (connections < 2) // the client shall keep two connections
                return;
            for (QTcpSocket* each : std::exchange(fresh, {}))
                answer(each, "200 OK", R"({"ret":["SUCCESS::ok"]})");
            if (request.toLower().contains("\nconnection: close"))
                socket->disconnectFromHost();
        });
    });
    configuration().setGateway(QUrl("http://127.0.0.1:" + QString::number(server.serverPort())));
    const auto other = std::make_shared<WexoExtRequest>("a.b", "1.0");
    other->succeeded = request_->succeeded;
    WexoService::getInstance().send(other);
    // The first round completes the call sent above and this one, which makes two. In the later
    // rounds a kept connection answers 408, and the call must still succeed over a new one.
    for (const int answered : {2, 3, 4}) {
        WexoService::getInstance().send(request_);
        ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ == answered; }));
        EXPECT_EQ(code_, "");
    }
    // Two connections from the start and one new one for each of the two later rounds.
    EXPECT_EQ(connections, 4);
}

TEST_F(WexoServiceTest, AnAnswerWithoutAnEndIsNoAnswer) {
    service_.server().Get("/endless/gw/a.b/1.0", [](const auto&, auto& response) {
        std::string answer = R"({"ret":["SUCCESS::ok"]})";
        // The answer is valid JSON and stays so with 40 MiB of spaces behind it, so only its
        // length can make the call fail.
        answer.resize(40 << 20, ' ');
        response.set_content(answer, "application/octet-stream"); // which isn't compressed
    });
    configuration().setGateway(QUrl(QString::fromStdString(service_.baseUrl() + "/endless")));
    WexoService::getInstance().send(request_);
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; }, 20'000));
    EXPECT_EQ(code_, "vnsdk request timeout");
}

TEST_F(WexoServiceTest, ACancelledCallGivesItsPlaceToTheNext) {
    const auto end =
        std::make_shared<std::counting_semaphore<>>(0); // the service's threads may outlive the test
    gateway_.setHandler("slow", [end](const GatewayCall&) {
        end->acquire();
        return GatewayAnswer::success();
    });
    std::vector<std::shared_ptr<WexoExtRequest>> slow;
    for (int i = 0; i < 7; ++i) {
        slow.push_back(std::make_shared<WexoExtRequest>("slow", "1.0"));
        WexoService::getInstance().send(slow.back());
    }
    // Waits until six calls have arrived. Then the cancelling below meets both kinds, six under
    // way and one still waiting for a place.
    EXPECT_TRUE(QTest::qWaitFor([&] { return gateway_.calls("slow").size() == 6; }));
    for (const auto& call : slow)
        call->cancel();
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    // The gateway's handlers for the six are still blocked, so this call gets through only if
    // cancelling freed their places in the client.
    EXPECT_TRUE(call("a.b").data);
    EXPECT_EQ(gateway_.calls("slow").size(), 6u) << "the seventh never went out";
    end->release(6);
}

TEST_F(WexoServiceTest, WaitsForAnAnswerButNotOnTheMainThread) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(7); });
    // On the main thread sync_call() returns at once with a response that isn't a success, because
    // waiting there would stop the event loop.
    EXPECT_FALSE(WexoService::getInstance().sync_call(request_).isSucceed());
    const auto other = std::make_shared<WexoExtRequest>("a.b", "1.0");
    // The launch policy makes sure of a second thread. Meanwhile the main thread has to keep its
    // event loop running, which qWaitFor does.
    auto answer = std::async(std::launch::async, [&] { return WexoService::getInstance().sync_call(other); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return answer.wait_for(0ms) == std::future_status::ready; }));
    EXPECT_TRUE(answer.get().isSucceed());
}

TEST_F(WexoServiceTest, NobodyWaitsForACallThatWasTakenOver) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    WexoService service(configuration(), VNSDKAccountInfo::shareInstance(), VNSDKUnitManager::shareInstance(),
                        LoginAdapter::sharedInstantce());
    bool mayGo = true;
    // A filter that returns false takes the call over. Before sending it keeps the call from going
    // out, and after the answer it keeps the callbacks from running. A thread in sync_call() must
    // be released in both cases.
    service.addBeforeFilter([&](const auto&) { return mayGo; });
    service.addAfterFilter([](const auto&, const auto&) { return false; });
    for (const bool sent : {true, false}) {
        mayGo = sent;
        auto answer = std::async(std::launch::async, [&] { return service.sync_call(request_); });
        const bool ended = QTest::qWaitFor([&] { return answer.wait_for(0ms) == std::future_status::ready; });
        // The future of std::async waits in its destructor, so leaving the test with the call
        // still open would block here for good.
        if (!ended)
            request_->cancel(); // or the test would wait as well
        ASSERT_TRUE(ended);
        // If the call went out, the waiting thread gets the real answer although the callbacks
        // were withheld. If it was stopped before, the response is no success.
        EXPECT_EQ(answer.get().isSucceed(), sent);
    }
    EXPECT_EQ(callbacks_, 0);
}

TEST_F(WexoServiceTest, OthersMayLookAtCallsAndDecideOnFailures) {
    using Remedy = WexoService::Remedy;
    WexoService service(configuration(), VNSDKAccountInfo::shareInstance(), VNSDKUnitManager::shareInstance(),
                        LoginAdapter::sharedInstantce());
    WexoExtResponse last;
    bool mayGo = true;
    service.addBeforeFilter([&](const auto& request) {
        // The filter runs before sending, so a header set here still reaches the gateway.
        request->headers.set("x-mark", "seen");
        return mayGo;
    });
    service.addAfterFilter([&](const auto&, const WexoExtResponse& response) {
        // Keeps a copy of every answer but lets only successes through to the callbacks.
        last = response;
        return response.isSucceed();
    });
    // Registering returns the handler that was there before, and none was. From here on a call
    // refused with BUSY is sent again.
    EXPECT_FALSE(service.registerHandler("BUSY", [](const auto&) { return Remedy::SendAgain; }));
    EXPECT_FALSE(service.registerHttpHandler(200, {}));
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(7); });
    GatewayAnswer busy = GatewayAnswer::failure("BUSY", "later");
    busy.headers = {{"Set-Cookie", "place=7"}};
    // Only the first sending meets this answer, and the second gets the success of the handler
    // above. The caller therefore sees one success and no trace of BUSY.
    gateway_.answerNext("a.b", busy);
    service.send(request_);
    ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; }));
    EXPECT_EQ(code_, "");
    EXPECT_EQ(header(gateway_.calls("a.b").back(), "x-mark"), "seen");
    EXPECT_TRUE(last.request.url.path().endsWith("/gw/a.b/1.0"));
    EXPECT_EQ(last.request.headers.value("x-mark"), "seen");
    // The cookie came with the refused answer, and it has to be kept even though that answer
    // wasn't the final one.
    EXPECT_EQ(VNSDKConnection::cookies(last.request.url).value(0).value(), "7");

    // What comes back is the empty handler registered for this status further up.
    EXPECT_TRUE(service.registerHttpHandler(200, [](const auto&) { return Remedy::None; }) == nullptr);
    GatewayAnswer page;
    page.body = "<html>";
    gateway_.answerNext("a.b", page);
    service.send(request_);
    // A page that is no gateway answer still reaches the filter with its body. The filter returns
    // false for it, so callbacks_ stays at 1.
    ASSERT_TRUE(QTest::qWaitFor([&] { return last.body() == "<html>"; }));
    mayGo = false;
    service.send(request_);
    EXPECT_EQ(callbacks_, 1) << "the filters took both calls over";
    // BUSY, its repeat and the page make three. The last call was stopped before it was sent.
    EXPECT_EQ(gateway_.calls("a.b").size(), 3u);
}

TEST_F(WexoServiceTest, UsersMayProveThatTheirCallsAreFew) {
    service_.server().Get("/busy/gw/a.b/1.0", [](const httplib::Request& request, auto& response) {
        response.status = 419;
        response.set_header("Location", request.get_param_value("page"));
    });
    configuration().setGateway(QUrl(QString::fromStdString(service_.baseUrl() + "/busy")));
    auto& service = WexoService::getInstance();
    QList<QUrl> pages;
    service.installFloodProtectionDelegate([&](const QUrl& page) { pages.append(page); });
    // Without an address to show, the delegate isn't called. In both rounds the request itself
    // still ends with a callback.
    for (const char* page : {"", "https://h.example/proof"}) {
        request_->queryParameters = {{"page", page}};
        service.send(request_);
        // Sets the count back to zero as it is read, so the next round waits for its own callback.
        ASSERT_TRUE(QTest::qWaitFor([&] { return std::exchange(callbacks_, 0) > 0; }));
    }
    EXPECT_EQ(pages, QList<QUrl>{QUrl("https://h.example/proof")});
    // Returns the delegate that was installed, and puts an empty one in its place because the old
    // one refers to a local list of this test.
    EXPECT_TRUE(service.installFloodProtectionDelegate({}));
}

TEST_F(WexoServiceTest, LongArgumentsGoInTheBody) {
    gateway_.setHandler("a.b",
                        [](const GatewayCall& call) { return GatewayAnswer::success(call.model["ids"]); });
    // Each id has ten digits, so 100 of them take about 1,100 characters with their commas and 600
    // about 6,600. The first still fits into the address, while the second has to go by POST.
    for (const int count : {100, 600}) {
        QVariantList ids;
        for (int i = 0; i < count; ++i)
            ids << 1'000'000'000 + i;
        const Outcome outcome = call("a.b", {{"ids", ids}});
        ASSERT_TRUE(outcome.data) << outcome.error->message.toStdString();
        EXPECT_EQ(outcome.data->toList().size(), count);
        EXPECT_EQ(service_.requests("/gw/").back().method, count == 600 ? "POST" : "GET");
    }
}

TEST_F(WexoServiceTest, ARedirectNeverTakesTheSessionElsewhere) {
    service::DevelopmentService other; // its routes lead home and to the usual service
    for (const auto& [folder, base] : {std::pair("/home", other.baseUrl()), {"/away", service_.baseUrl()}})
        other.server().Get(folder + std::string("/gw/a.b/1.0"),
                           [base = base](const auto& request, auto& response) {
                               // Both folder names have five characters, so substr(5) leaves the
                               // path from /gw/ on.
                               response.set_redirect(base + request.target.substr(5));
                           });
    // Both gateways would answer with success, so the error in the second case can come only from
    // the client, which refuses to follow.
    for (service::Gateway* each : {&gateway_, &other.gateway()})
        each->setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    const QString base = QString::fromStdString(other.baseUrl());
    configuration().setGateway(QUrl(base + "/home"));
    // This redirect stays on the same service and is followed. The one below leads to another, and
    // the gateway there must not see the call at all.
    EXPECT_TRUE(call("a.b").data);
    configuration().setGateway(QUrl(base + "/away"));
    EXPECT_TRUE(call("a.b").error);
    EXPECT_TRUE(gateway_.calls("a.b").empty());
}

TEST_F(WexoServiceTest, PostsArgumentsAndFiles) {
    gateway_.setHandler("a.b", [](const GatewayCall&) { return GatewayAnswer::success(); });
    int starts = 0;
    qint64 uploaded = 0;
    request_->parameters = {{"requestStr", R"({"model":{"name":"Ann & Bob"}})"}};
    request_->headers.set("x-exttype", "open_api"); // signed as well
    request_->headers.set("x-extdata", "more");
    request_->started = [&] { ++starts; };
    // Progress is reported repeatedly, so the largest value is kept.
    request_->uploadProgress = [&](qint64 sent, qint64) { uploaded = std::max(uploaded, sent); };
    request_->post = true;
    // The same request goes out twice, at first with its arguments alone and then with a file
    // added. The arguments have to arrive in the same way from both kinds of body.
    for (const bool withFile : {false, true}) {
        if (withFile)
            request_->uploads.addFile("picture", "a.png", "pixels");
        callbacks_ = 0;
        WexoService::getInstance().send(request_);
        ASSERT_TRUE(QTest::qWaitFor([&] { return callbacks_ > 0; }));
        EXPECT_EQ(code_, "");
        const GatewayCall sent = gateway_.calls("a.b").back();
        EXPECT_EQ(sent.model["name"], "Ann & Bob");
        EXPECT_EQ(sent.files.count("picture"), withFile);
        // The arguments belong in the body here, so nothing of them may appear in the address.
        EXPECT_THAT(service_.requests("/gw/").back().target, testing::Not(testing::HasSubstr("data=")));
    }
    EXPECT_EQ(starts, 2);
    EXPECT_GT(uploaded, 0);
}

TEST_F(WexoServiceTest, FollowsTheUserToHisUnit) {
    VNSDKUnitManager& units = VNSDKUnitManager::shareInstance();
    VNSDKAccountInfo::shareInstance().setValue(VNSDKAccountInfo::UserId, "42");
    // The second entry has no version and must be passed over without spoiling the list.
    service_.server().Get("/units", [](const auto&, auto& response) {
        response.set_content(R"({"version":"5","apilist":[{"api":"A.b","v":"1.0"},{"api":"no version"}]})",
                             "text/plain");
    });
    const auto route = [&](const char* api) {
        return units.route(api, "1.0", "42", QUrl("https://host.example:8443"));
    };
    // The gateway announces units in the headers of an ordinary answer. One header gives the
    // user's prefix, the other the version of the API list and where to fetch it.
    const auto announceUnit = [&](const char* info) {
        GatewayAnswer answer = GatewayAnswer::success();
        answer.headers = {{"x-m-update-unitinfo", info},
                          {"x-m-update-unitapi", "v=5, url=" + service_.baseUrl() + "/units"}};
        gateway_.answerNext("c.d", answer);
        call("c.d");
    };

    announceUnit("type=UNIT,prefix=u1.");
    // The list is fetched after the call has ended, so the route appears only some time later. A.b
    // in the list serves a.b, whatever the case.
    ASSERT_TRUE(QTest::qWaitFor([&] { return route("a.b").has_value(); }));
    // The prefix goes in front of the host, and scheme and port stay as they are.
    EXPECT_EQ(route("a.b")->gateway, QUrl("https://u1.host.example:8443"));
    EXPECT_EQ(route("a.b")->apiListVersion, "5");
    EXPECT_FALSE(route("c.d"));

    // With a slash and a question mark the prefix would turn the rest of the host into a path. It
    // is refused, and the earlier one stays.
    announceUnit("type=unit,prefix=evil/b?");
    EXPECT_EQ(units.prefix("42"), "u1.");
    EXPECT_EQ(header(gateway_.calls("c.d").back(), "x-unitinfo"), "u1.");
    // A 304 that announces another prefix. It has to be ignored, as the prefix is checked again
    // after the call.
    service_.server().Get("/unchanged/gw/c.d/1.0", [](const auto&, auto& response) {
        response.status = 304;
        response.set_header("x-m-update-unitinfo", "type=unit,prefix=u2.");
    });
    configuration().setGateway(QUrl(QString::fromStdString(service_.baseUrl() + "/unchanged")));
    EXPECT_TRUE(call("c.d").error);
    EXPECT_EQ(units.prefix("42"), "u1.") << "an answer that brings nothing new changes nothing";
    configuration().setGateway(QUrl(QString::fromStdString(service_.baseUrl())));
    // The type center ends the routing for this user. The list of version 5 is already there, so
    // this announcement doesn't fetch it again either.
    announceUnit("type=center,prefix=u1.");
    EXPECT_FALSE(route("a.b"));
    EXPECT_EQ(service_.requests("/units").size(), 1u) << "a list that is there is not fetched again";

    const VNSDKUnitManager next(platform::UserDefaults::standard());
    EXPECT_EQ(next.prefix("42"), "u1.") << "kept for the next start";
    VNSDKAccountInfo::shareInstance().setValue(VNSDKAccountInfo::UserId, {});
}

TEST_F(WexoServiceTest, AsksForTimeAndDeviceIdentifier) {
    const QTemporaryDir folder;
    platform::UserDefaults defaults(folder.filePath("defaults"));
    VNSDKPersistentStorage storage(folder.filePath("persistent_storage.cache"));
    VNSDKConfigurationHelper helper(WexoService::getInstance(), configuration(), storage, defaults,
                                    std::chrono::milliseconds(1));

    // A wrong offset of 90 seconds gives the helper something to correct. Afterwards it has to be
    // within five seconds of zero.
    configuration().setTimestampOffset(90);
    // The spy has to be connected before the helper asks, or it could miss the signal.
    QSignalSpy adjusted(&helper, &VNSDKConfigurationHelper::timeAdjusted);
    helper.appBecomeActive(); // at the start, which has asked already
    helper.appBecomeActive();
    ASSERT_TRUE(adjusted.wait());
    // The helper became active twice but asked once, since the first time is passed over.
    EXPECT_EQ(gateway_.calls("wexo.common.gettimestamp").size(), 1u);
    EXPECT_NEAR(configuration().timestampOffset(), 0, 5);
    // A new configuration reads the offset from the same defaults, so equal values show that it
    // was stored.
    EXPECT_EQ(VNSDKConfiguration(defaults, storage).timestampOffset(), configuration().timestampOffset());

    configuration().setDeviceID({});
    // The first request is refused and the helper asks again by itself, which makes the two calls
    // counted below.
    gateway_.answerNext("wexo.sys.newdeviceid", GatewayAnswer::failure("BUSY", "later"));
    helper.initDeviceInfo();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !configuration().deviceID().isEmpty(); }));
    EXPECT_EQ(gateway_.calls("wexo.sys.newdeviceid").size(), 2u);
    configuration().setDeviceID({});
}

TEST_F(WexoServiceTest, UploadsAForm) {
    MultipartForm form;
    form.addField("key", "k1");
    form.addFile("file", "a.png", "picture", "image/png");
    const MultipartForm::Encoded encoded = form.encode();
    // Atomic, because the progress callback may run on another thread than the comparison at the
    // end.
    std::atomic<qint64> received = 0;
    const auto run = [&](const char* path, const MultipartForm::Encoded& content) {
        HttpRequest upload;
        upload.url = configuration().gateway().resolved(QUrl(path));
        upload.body = content.body;
        upload.headers.set("Content-Type", content.contentType);
        upload.downloadProgress = [&](qint64 now, qint64) { received = now; };
        HttpOutcome outcome;
        std::atomic<bool> finished = false;
        // The callback writes to local variables of run(), so run() has to wait for it before it
        // returns. The outcome is stored first and finished set after it, so whoever sees the flag
        // also sees the whole outcome.
        VNSDKConnection::start(upload, [&](HttpOutcome result) {
            outcome = std::move(result);
            finished = true;
        });
        EXPECT_TRUE(QTest::qWaitFor([&] { return finished.load(); }));
        return outcome;
    };
    EXPECT_EQ(run("/upload", encoded).status, 200);
    // The form's key field said k1, and the file is now found under that name.
    EXPECT_EQ(run("/upload/k1", {"text/plain", {}}).body, "picture");
    // Seven is the length of picture, so the last progress reported covers the whole of the second
    // answer.
    EXPECT_EQ(received, 7);
}
