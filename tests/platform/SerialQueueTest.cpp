#include "SerialQueue.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

using platform::SerialQueue;

TEST(SerialQueue, RunsEverythingInOrderBeforeItGoes) {
    std::vector<int> order;
    {
        SerialQueue queue(QStringLiteral("test"));
        for (int i = 0; i < 1000; ++i)
            queue.async([&order, i] { order.push_back(i); });
    }
    std::vector<int> expected(1000);
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(order, expected);
}

TEST(SerialQueue, SyncWaitsAndMayBeCalledFromWithin) {
    SerialQueue queue(QStringLiteral("test"));
    int steps = 0;
    queue.async([&] { ++steps; });
    queue.sync([&] {
        EXPECT_EQ(steps, 1);
        queue.sync([&] { ++steps; });
    });
    EXPECT_EQ(steps, 2);
}
