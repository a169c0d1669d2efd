#include "platform/NotificationCenter.h"

#include <gtest/gtest.h>

using platform::Notification;
using platform::NotificationCenter;

TEST(NotificationCenter, CallsObserversBeforePostReturnsAndOnlyForTheirSender) {
    NotificationCenter center;
    QObject observer, wanted, other;
    QStringList seen;
    center.addObserver(&observer, QStringLiteral("n"), [&](const Notification& n) {
        seen << QStringLiteral("all ") + n.userInfo[QStringLiteral("k")].toString();
    });
    center.addObserver(
        &observer, QStringLiteral("n"), [&](const Notification&) { seen << QStringLiteral("wanted"); },
        &wanted);
    center.post(QStringLiteral("n"), &other, {{QStringLiteral("k"), 1}});
    center.post(QStringLiteral("n"), &wanted, {{QStringLiteral("k"), 2}});
    center.post(QStringLiteral("m"), &wanted);
    EXPECT_EQ(seen,
              (QStringList{QStringLiteral("all 1"), QStringLiteral("all 2"), QStringLiteral("wanted")}));
}

TEST(NotificationCenter, ForgetsObserversThatGoEvenWhileItPosts) {
    NotificationCenter center;
    auto* second = new QObject;
    QObject first;
    int calls = 0;
    center.addObserver(&first, QStringLiteral("n"), [&](const Notification&) {
        delete std::exchange(second, nullptr);
        ++calls;
    });
    center.addObserver(second, QStringLiteral("n"), [&](const Notification&) { calls += 100; });
    center.post(QStringLiteral("n"));
    EXPECT_EQ(calls, 1);
    center.removeObserver(&first, QStringLiteral("n"));
    center.post(QStringLiteral("n"));
    EXPECT_EQ(calls, 1);
}

TEST(NotificationCenter, MayGoBeforeItsObservers) {
    QObject observer;
    {
        NotificationCenter center;
        center.addObserver(&observer, QStringLiteral("n"), [](const Notification&) {});
    }
}
