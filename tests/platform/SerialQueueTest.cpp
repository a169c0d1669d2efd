#include "platform/SerialQueue.h"

#include <gtest/gtest.h>

#include <latch>
#include <numeric>
#include <vector>

using namespace Qt::StringLiterals;

using platform::SerialQueue;

TEST(SerialQueue, RunsEverythingInOrderBeforeItGoes) {
    std::vector<int> order;
    {
        SerialQueue queue(u"test"_s);
        for (int i = 0; i < 1000; ++i)
            queue.async([&order, i] { order.push_back(i); });
    }
    std::vector<int> expected(1000);
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(order, expected);
}

TEST(SerialQueue, SyncWaitsAndMayBeCalledFromWithin) {
    SerialQueue queue(u"test"_s);
    int steps = 0;
    queue.async([&] { ++steps; });
    queue.sync([&] {
        EXPECT_EQ(steps, 1);
        queue.sync([&] { ++steps; });
    });
    EXPECT_EQ(steps, 2);
}

TEST(SerialQueue, ServesMoreWaitingWorkersThanThePoolHasThreads) {
    constexpr int workers = 200;
    SerialQueue queue(u"test"_s);
    std::latch finished(workers);
    int served = 0;
    for (int i = 0; i < workers; ++i)
        platform::runInBackground([&] {
            queue.sync([&] { ++served; });
            finished.count_down();
        });
    finished.wait();
    EXPECT_EQ(served, workers);
}
