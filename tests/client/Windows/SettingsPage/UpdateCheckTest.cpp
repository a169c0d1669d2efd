/*
 * Tests how often UpdateChecker opens a window. A timer looks for a modal window, notes it and
 * closes it, which works even while that window runs its own event loop. One test lets the service
 * fail and repeats the request on one checker; the other serves feeds from data URLs to a new
 * checker each time, so what was told before has to outlive the checker.
 */
#include "../../Foundation/Gateway/GatewayFixture.h"
#include "Base/Environment/LQEnvironment.h"
#include "SettingsPage/UpdateChecker.h"

#include <QApplication>
#include <QTimer>

using namespace Qt::StringLiterals;

class UpdateCheck : public GatewayFixture {};

TEST_F(UpdateCheck, TellsOnceHoweverOftenItIsAskedFor) {
    qputenv("PELORA_SERVICE", QByteArray::fromStdString(service_.baseUrl()));
    service_.setFault("/music/desktop-app/", {.status = 503});
    size_t outcomes = 0;
    QTimer listener;
    QObject::connect(&listener, &QTimer::timeout, [&] {
        if (QWidget* const window = QApplication::activeModalWidget()) {
            ++outcomes;
            window->close();
        }
    });
    listener.start(100);
    UpdateChecker updates;
    // Each round asks three times and may end in one window only. The second round expects the
    // total to reach 2, so a finished check must not block the next one.
    for (const size_t expected : {1, 2}) {
        updates.checkForUpdateInBackground(true); // says nothing, but the clicks want to know
        updates.checkForUpdateInBackground(false);
        updates.checkForUpdateInBackground(false);
        EXPECT_TRUE(QTest::qWaitFor([&] { return outcomes >= expected; }));
        // Time for a surplus window to appear before the count is compared.
        QTest::qWait(300);
        EXPECT_EQ(outcomes, expected);
    }
}

TEST_F(UpdateCheck, TellsOfEachVersionOnceUnlessItIsAskedFor) {
    // The rows build on each other. 7.9.0 is told in the background once and then passed over, but
    // told again on request. Hearing of 7.9.1 on request counts as well, so the background check
    // after it stays silent until 7.9.2.
    const struct {
        const char* version; // offered
        bool background, tells;
    } checks[] = {{"7.9.0", true, true},  {"7.9.0", true, false}, {"7.9.0", false, true},
                  {"7.9.1", false, true}, {"7.9.1", true, false}, {"7.9.2", true, true}};
    for (const auto& [version, background, tells] : checks) {
        const auto feed = R"(<rss><item><enclosure url="https://d/" version="%1"/></item></rss>)"_L1;
        LQEnvironment::environment().setUpgradeFeedsUrl("data:text/xml," + QString(feed).arg(version));
        bool told = false;
        QTimer listener;
        QObject::connect(&listener, &QTimer::timeout, [&] {
            if (QWidget* const window = QApplication::activeModalWidget())
                told = window->close();
        });
        listener.start(20);
        UpdateChecker updates; // as after a new start
        updates.checkForUpdateInBackground(background);
        // Where a window is due the wait may take 5 seconds; where none is, 300 ms without one
        // count as silence.
        EXPECT_EQ(QTest::qWaitFor([&] { return told; }, tells ? 5000 : 300), tells)
            << version << ' ' << background;
    }
    // The environment outlives this test, so the feed's address is emptied for those that follow.
    LQEnvironment::environment().setUpgradeFeedsUrl({});
}
