#pragma once

#include "Base/Core/LQError.h"

#include <QVariant>

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <variant>

class QZVOperationQueue;

// Work in the background with an outcome, to which further steps can be tied:
//
//   cache.updateApp(name)->then(...)->recover(...)->finally(...)
//
// Steps run in the background too, each when the one before has finished. A chain
// goes on when nobody holds it. Any thread may use an operation.
class QZVOperation : public std::enable_shared_from_this<QZVOperation> {
public:
    using Ptr = std::shared_ptr<QZVOperation>;
    // Nothing, a value, a failure, or an operation whose outcome becomes this one's.
    using Result = std::variant<std::monostate, QVariant, LQError, Ptr>;
    using Work = std::function<Result(std::stop_token stop)>; // a cancelled one returns early
    using Step = std::function<Result(const QZVOperation& previous)>;

    bool start(); // false: it has started before, or was cancelled
    // What hasn't started is finished at once; what runs, when its work returns; a step that
    // waits, when its turn comes: without running, unless it is a finally().
    void cancel();

    // Runs after a success; otherwise it ends as the previous one did.
    Ptr then(Step step);
    Ptr recover(Step step); // runs after a failure or cancellation
    Ptr finally(Step step); // always runs; the outcome stays the previous one's

    bool isFinished() const;
    bool isRunning() const; // a step also while it waits for the one before
    bool isCancelled() const;
    bool succeeded() const; // finished, without an error, not cancelled
    std::optional<LQError> error() const;
    QVariant value() const;

    // 0 to 1, by the work itself.
    void setProgress(double fraction);
    double progress() const;
    // Told on the thread that makes the progress.
    void setProgressHandler(std::function<void(double fraction)> handler);

private:
    friend class QZVOperationQueue;
    enum Type { Then, Recover, Finally };
    struct Outcome {
        QVariant value = {};
        std::optional<LQError> error = {};
        bool isCancelled = false;
    };
    struct State;

    QZVOperation();
    Ptr chain(Type type, Step step);
    void whenFinished(std::function<void()> next); // at once when it has
    void run(const Work& work);
    void adopt(const Result& result);
    void finish(Outcome outcome);
    Outcome outcome() const;

    std::shared_ptr<State> d_;
};

// Knows all that hasn't finished, so that what operations use can wait for them.
class QZVOperationQueue {
public:
    QZVOperationQueue();
    ~QZVOperationQueue() { close(); }
    QZVOperationQueue(const QZVOperationQueue&) = delete;
    QZVOperationQueue& operator=(const QZVOperationQueue&) = delete;

    void close(); // cancels all, now and later, and waits for them

    bool isIdle() const; // nothing runs

    QZVOperation::Ptr operation(QZVOperation::Work work); // not started yet
    QZVOperation::Ptr resolved(const QVariant& value = {});
    QZVOperation::Ptr rejected(const LQError& error);

private:
    friend class QZVOperation;
    struct Members;
    std::shared_ptr<Members> members_;
};

LQError operationCancelled();
