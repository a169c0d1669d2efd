/*
 * Base for tests that send calls from the client's LQHTTPManager over HTTP to a service in the
 * same process. Each test starts without faults, recorded requests, clock offset or auth token,
 * since service, configuration and manager are shared between tests. A test queues answers at the
 * gateway, makes a call and waits for its outcome.
 */
#pragma once

#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/LQHTTPManager.h"

#include <QSignalSpy>
#include <QTest>
#include <gmock/gmock.h>

// The client's gateway against a stand-in that checks every call.
class GatewayFixture : public testing::Test {
protected:
    // Holds data and error side by side with a count, so a test can notice when both callbacks run
    // or one runs twice.
    struct Outcome {
        std::optional<QVariant> data;
        std::optional<LQError> error;
        int callbacks = 0;
    };

    GatewayFixture() {
        service_.clearFaults();
        service_.clearRequests();
        gateway_.reset();
        configuration().setGateway(QUrl(QString::fromStdString(service_.baseUrl())));
        configuration().setTimestampOffset(0);
        manager_.setAuthToken({});
    }

    static VNSDKConfiguration& configuration() { return VNSDKConfiguration::shareInstance(); }

    Outcome call(const QString& api, const QVariantMap& parameters = {}) {
        Outcome outcome;
        manager_.GET(
            api, parameters,
            [&](const QVariant& data) {
                outcome.data = data;
                ++outcome.callbacks;
            },
            [&](const LQError& error) {
                outcome.error = error;
                ++outcome.callbacks;
            });
        // Callbacks must come later from the event loop, so callers can rely on their own code
        // finishing first.
        EXPECT_EQ(outcome.callbacks, 0) << "a callback ran within the call";
        EXPECT_TRUE(QTest::qWaitFor([&] { return outcome.callbacks > 0; }, 10'000));
        return outcome;
    }

    // A missing header and an empty one both give an empty string.
    static std::string header(const service::GatewayCall& call, const std::string& name) {
        const auto found = call.headers.find(name);
        return found == call.headers.end() ? "" : found->second;
    }

    // One for all tests: ending it waits for the connections that the client keeps.
    static service::DevelopmentService& sharedService() {
        static service::DevelopmentService service;
        return service;
    }

    // Has to stand before gateway_, which is initialized from it.
    service::DevelopmentService& service_ = sharedService();
    service::Gateway& gateway_ = service_.gateway();
    LQHTTPManager& manager_ = LQHTTPManager::manager();
};
