#include "WebCache/Operation/QZVOperation.h"

#include <QTest>
#include <gmock/gmock.h>

#include <latch>

using namespace Qt::StringLiterals;

namespace {

const LQError broken{u"domain"_s, 5, u"broken"_s, {}};

} // namespace

// What a chain then → recover → finally does after each end of its first operation.
TEST(QZVOperation, StepsFollowTheOutcomeBeforeThem) {
    QZVOperationQueue queue;
    const auto cancelled = queue.operation({});
    cancelled->cancel();
    const struct {
        QZVOperation::Ptr first;
        QString steps;
        QVariant value;
    } cases[] = {{queue.resolved(5), u"then finally"_s, 6},
                 {queue.rejected(broken), u"recover finally"_s, 7},
                 {cancelled, u"recover finally"_s, 7}};
    for (const auto& [first, expected, value] : cases) {
        QStringList steps;
        std::latch ended(1);
        const auto then = first->then([&](const QZVOperation& before) {
            steps << u"then"_s;
            return before.value().toInt() + 1;
        });
        const auto last = then->recover([&](const QZVOperation&) -> QZVOperation::Result {
                                  steps << u"recover"_s;
                                  return queue.resolved(7); // its outcome becomes the step's
                              })
                              ->finally([&](const QZVOperation&) -> QZVOperation::Result {
                                  steps << u"finally"_s;
                                  return broken; // of no concern to those who come after
                              });
        last->finally([&](const QZVOperation&) -> QZVOperation::Result {
            ended.count_down();
            return {};
        });
        ended.wait();
        EXPECT_EQ(steps.join(u' '), expected);
        EXPECT_TRUE(last->succeeded());
        EXPECT_EQ(last->value(), value);
        EXPECT_EQ(then->isCancelled(), first == cancelled);
        EXPECT_EQ(then->error().has_value(), first->error() && first != cancelled);
    }
}

TEST(QZVOperation, AStepCancelledWhileItWaitsDoesNotRun) {
    QZVOperationQueue queue;
    std::atomic<int> steps = 0;
    const auto step = [&](const QZVOperation&) -> QZVOperation::Result { return ++steps; };
    const auto first = queue.operation([](const std::stop_token&) { return 5; });
    const auto then = first->then(step), finally = first->finally(step);
    then->cancel();
    finally->cancel();
    first->start();
    EXPECT_TRUE(QTest::qWaitFor([&] { return queue.isIdle(); }));
    EXPECT_TRUE(then->isCancelled());
    EXPECT_EQ(steps, 1) << "only what has to be done in any case";
}

TEST(QZVOperation, TheQueuesEndEndsAllWork) {
    std::atomic<int> ends = 0;
    QZVOperation::Ptr waiting;
    {
        QZVOperationQueue queue;
        const auto running = queue.operation([&](const std::stop_token& stop) -> QZVOperation::Result {
            while (!stop.stop_requested())
                std::this_thread::yield();
            ++ends;
            return operationCancelled();
        });
        EXPECT_TRUE(running->start());
        EXPECT_FALSE(running->start());
        waiting = queue.operation([&](const std::stop_token&) -> QZVOperation::Result {
            ends += 100;
            return {};
        });
        waiting->finally([&](const QZVOperation&) -> QZVOperation::Result {
            ++ends;
            return {};
        });
    }
    EXPECT_EQ(ends, 2);
    EXPECT_TRUE(waiting->isCancelled());
    EXPECT_EQ(waiting->error()->code, 101);
}
