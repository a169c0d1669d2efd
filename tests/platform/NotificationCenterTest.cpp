#include "platform/NotificationCenter.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>

using namespace Qt::StringLiterals;

using platform::Notification;
using platform::NotificationCenter;

TEST(NotificationCenter, CallsObserversBeforePostReturnsAndOnlyForTheirSender) {
    NotificationCenter center;
    QObject observer, wanted, other;
    QStringList seen;
    center.addObserver(&observer, u"n"_s,
                       [&](const Notification& n) { seen << u"all "_s + n.userInfo[u"k"_s].toString(); });
    center.addObserver(
        &observer, u"n"_s, [&](const Notification&) { seen << u"wanted"_s; }, &wanted);
    center.post(u"n"_s, &other, {{u"k"_s, 1}});
    center.post(u"n"_s, &wanted, {{u"k"_s, 2}});
    center.post(u"m"_s, &wanted);
    EXPECT_EQ(seen, (QStringList{u"all 1"_s, u"all 2"_s, u"wanted"_s}));
}

TEST(NotificationCenter, ForgetsObserversThatGoEvenWhileItPosts) {
    NotificationCenter center;
    auto* second = new QObject;
    QObject first;
    int calls = 0;
    center.addObserver(&first, u"n"_s, [&](const Notification&) {
        delete std::exchange(second, nullptr);
        ++calls;
    });
    center.addObserver(second, u"n"_s, [&](const Notification&) { calls += 100; });
    center.post(u"n"_s);
    EXPECT_EQ(calls, 1);
    center.removeObserver(&first, u"n"_s);
    center.post(u"n"_s);
    EXPECT_EQ(calls, 1);
}

TEST(NotificationCenter, MayGoBeforeItsObservers) {
    alignas(NotificationCenter) std::array<std::byte, sizeof(NotificationCenter)> memory{};
    QObject observer;
    auto* const center = new (memory.data()) NotificationCenter;
    center->addObserver(&observer, u"n"_s, [](const Notification&) {});
    std::destroy_at(center);
    memory.fill({}); // who still asks the centre finds null, and crashes
}
