#include "../../Foundation/Gateway/GatewayFixture.h"
#include "SettingsPage/UpdateChecker.h"

#include <QApplication>
#include <QTimer>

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
    for (const size_t expected : {1, 2}) {
        updates.checkForUpdateInBackground(true); // says nothing, but the clicks want to know
        updates.checkForUpdateInBackground(false);
        updates.checkForUpdateInBackground(false);
        EXPECT_TRUE(QTest::qWaitFor([&] { return outcomes >= expected; }));
        QTest::qWait(300);
        EXPECT_EQ(outcomes, expected);
    }
}
