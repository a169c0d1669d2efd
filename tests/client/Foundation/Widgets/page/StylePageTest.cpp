#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QSignalSpy>
#include <QTest>
#include <QWebEngineView>
#include <gtest/gtest.h>

TEST(StylePage, APageTurnsDarkWithTheDesktop) {
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "portal");
    ASSERT_TRUE(desktop.registerService("org.freedesktop.portal.Desktop"));

    QWebEngineView page;
    QSignalSpy loaded(&page, &QWebEngineView::loadFinished);
    page.setHtml("<body>page</body>");
    ASSERT_TRUE(loaded.wait(30000));

    LQStyle::currentStyle();
    QString shown;
    platform::NotificationCenter::defaultCenter().addObserver(
        &page, LQStyleDidChangeNotification, [&](const auto&) {
            page.page()->runJavaScript(LQStyle::currentStyle()->webStyleJS() +
                                           "const s = getComputedStyle(document.documentElement);"
                                           "['cb0', 'cw2', 'co1', 'inset-top', 'dark'].map(n => "
                                           "s.getPropertyValue('--lq-' + n).trim()).join(' ')"
                                           // Later engines give 1.00 as it was written.
                                           ".replace(/\\.?0+\\)/g, ')')",
                                       [&](const QVariant& value) { shown = value.toString(); });
        });
    auto change = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                             "org.freedesktop.portal.Settings", "SettingChanged");
    change << "org.freedesktop.appearance"
           << "color-scheme" << QVariant::fromValue(QDBusVariant(1u));
    ASSERT_TRUE(desktop.send(change));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !shown.isEmpty(); }));
    EXPECT_EQ(shown.toStdString(), "rgba(231,231,231,1) rgba(255,255,255,0.9) rgba(0,0,0,0.3) 80px 1");
}
