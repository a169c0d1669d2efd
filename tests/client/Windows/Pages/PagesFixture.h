#pragma once

#include "App/LQShellAdapter.h"
#include "Base/Environment/LQEnvironment.h"
#include "DevelopmentService.h"
#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Pages/LQWebContainerFactory.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQShell.h"

#include <QDeadlineTimer>
#include <QTimer>
#include <gmock/gmock.h>

// Pages of the development service in the real page engine, in a window.
class PagesFixture : public testing::Test {
protected:
    PagesFixture() {
        service().clearRequests();
        static const bool ready = [] {
            LQShellAdapter::setUp();
            return true;
        }();
        EXPECT_TRUE(ready);
        window().show();
    }

    static void TearDownTestSuite() { delete &factory().contentView(); }

    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        static const bool ready = [] {
            qputenv("PELORA_SERVICE", QByteArray::fromStdString(service.baseUrl()));
            LQEnvironment::environment().setEnvironmentType(LQEnvironment::Production);
            VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service.baseUrl())));
            service.server().Get(
                "/test/(.+)", [](const httplib::Request& request, httplib::Response& response) {
                    response.set_content(pages()[request.matches[1]], "text/html; charset=utf-8");
                });
            return true;
        }();
        EXPECT_TRUE(ready);
        return service;
    }

    // HTML by name, served under /test/
    static std::map<std::string, std::string>& pages() {
        static std::map<std::string, std::string> pages;
        return pages;
    }

    static QUrl address(const std::string& name, const QString& host = "127.0.0.1") {
        QUrl url(QString::fromStdString(service().baseUrl() + "/test/" + name));
        url.setHost(host);
        return url;
    }

    static QWidget& window() {
        QWidget& content = factory().contentView();
        content.resize(768, 670);
        return content;
    }
    static LQWebContainerFactory& factory() { return LQWebContainerFactory::sharedInstance(); }

    // QTest's own waiting sleeps between events, of which the page engine needs hundreds.
    static bool wait(const std::function<bool()>& condition, int milliseconds = 60'000) {
        const QDeadlineTimer end(milliseconds);
        QTimer wakeUp;
        wakeUp.start(20);
        while (!condition()) {
            if (end.hasExpired())
                return false;
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        return true;
    }

    // What the page on show says, when it does.
    static std::shared_ptr<const std::optional<QVariant>> ask(const QString& script) {
        PontelWebView* const view = factory().currentWebContainer()->webView();
        const auto answer = std::make_shared<std::optional<QVariant>>();
        view->evaluateJavaScript(script, [answer](const QVariant& value) { *answer = value; });
        return answer;
    }
    // In the page on show; invalid when it takes too long.
    static QVariant run(const QString& script) {
        const auto answer = ask(script);
        EXPECT_TRUE(wait([&] { return answer->has_value(); }));
        return answer->value_or(QVariant());
    }
    // Until the expression is true in the page on show. One that is left may take a question along.
    static bool waitFor(const QString& expression, int milliseconds = 60'000) {
        return wait(
            [&] {
                const auto answer = ask("!!(" + expression + ")");
                return wait([&] { return answer->has_value(); }, 5000) && (*answer)->toBool();
            },
            milliseconds);
    }
};
