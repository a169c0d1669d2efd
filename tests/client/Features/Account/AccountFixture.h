/*
 * Gives the account tests a signed-out client that talks to the test service, and the means to
 * drive and observe it. Sign-in is turned from callbacks into a plain return value, and modal
 * windows are handled by actions registered before they open. Requests are counted at the service,
 * and changes of user are counted through the notification center. A test reads these counters
 * after waiting on the event loop, since answers arrive there.
 */
#pragma once

#include "../../Foundation/Gateway/GatewayFixture.h"
#include "Account/LQAccount.h"
#include "Account/SignIn/LQLoginVC.h"
#include "Storage/LQStorage.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/NotificationCenter.h"

#include <QApplication>
#include <QLabel>
#include <QTimer>

// Nobody is signed in when a test begins. The service's users are those of Users.cpp.
class AccountFixture : public GatewayFixture {
protected:
    static constexpr const char* plainUser = "13800000000";
    static constexpr const char* member = "13800000030";
    static constexpr const char* unverifiedUser = "13800000099";

    // The logout and the wait come before the records are cleared and the observer is added, so
    // what they set off isn't counted in a test.
    AccountFixture() {
        qputenv("PELORA_SERVICE", QByteArray::fromStdString(service_.baseUrl()));
        LQAccount::logout();
        QTest::qWait(0);
        service_.clearRequests();
        gateway_.reset();
        platform::NotificationCenter::defaultCenter().addObserver(&observer_, LQUserDidChangeNotification,
                                                                  [this](const auto&) { ++userChanges; });
    }

    // As a page of the sign-in window does. Its error's message, or nothing.
    static QString signIn(const QString& account, const QString& password = "pelora") {
        // Three outcomes are kept apart: an empty string for success, a message for an error, and
        // no value when the wait runs out.
        std::optional<QString> outcome;
        LQAccount::authorizeUser(
            account, password, [&](const LQUser&) { outcome = QString(); },
            [&](const LQError& error) { outcome = error.message; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return outcome.has_value(); }));
        return outcome.value_or("no answer");
    }

    static LQWindow* loginWindow() {
        for (QWidget* const window : QApplication::topLevelWidgets()) {
            if (window->objectName() == "login" && window->isVisible())
                return static_cast<LQWindow*>(window);
        }
        return nullptr;
    }

    // Modal windows keep their caller waiting, so what happens in the next one is said beforehand.
    void inNextWindow(std::function<void(QWidget& window)> act) {
        // As a child of observer_, the timer goes with the fixture if no window ever appears.
        auto* const timer = new QTimer(&observer_);
        QObject::connect(timer, &QTimer::timeout, [timer, act = std::move(act)] {
            QWidget* const window = QApplication::activeModalWidget();
            // The "seen" mark keeps a second waiting action off a window that is being handled, so
            // it goes to one opened from within that window. Clearing the mark afterwards lets the
            // next action take the same window.
            if (!window || window->property("seen").toBool())
                return;
            window->setProperty("seen", true);
            timer->deleteLater();
            act(*window);
            window->setProperty("seen", {});
        });
        timer->start(20);
    }
    static QString textsOf(const QWidget& window) {
        QStringList texts;
        for (const QLabel* const label : window.findChildren<QLabel*>())
            texts << label->text();
        return texts.join('|');
    }

    // Without a stored token this gives a default one, which is what tests compare with after a
    // logout.
    static LQHTTPAuthToken storedToken() {
        return LQStorage::securityStorageForName("account").objectForKey("token").value<LQHTTPAuthToken>();
    }

    // Whatever became of them.
    size_t callsOf(const std::string& api) const { return service_.requests("/gw/wexo." + api).size(); }

    int userChanges = 0;

private:
    QObject observer_;
};
