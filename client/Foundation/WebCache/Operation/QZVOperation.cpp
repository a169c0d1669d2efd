/*
 * Work runs on background threads and ends in one outcome, and steps that follow it are operations
 * of their own. start() hands the work to the pool, adopt() makes an outcome of what it returned,
 * and finish() stores that once and sets off the steps that wait. The queue holds its operations
 * until they have finished, so close() can cancel them and wait for the set to become empty. Steps
 * and handlers are called without a lock held here, as they may ask the operation again.
 */
#include "QZVOperation.h"

#include "WebCache/PlinthError.h"
#include "platform/SerialQueue.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <set>

using namespace Qt::StringLiterals;

LQError operationCancelled() {
    return plinthError(PlinthUserCancelled, u"User cancelled update"_s);
}

// The operations that haven't finished. It also keeps them alive.
struct QZVOperationQueue::Members {
    std::mutex mutex;
    std::condition_variable empty;
    std::set<QZVOperation::Ptr> running;
    // Never taken back: an operation made by operation() afterwards is cancelled at once.
    bool closed = false;
};

struct QZVOperation::State {
    // Shared, so it outlasts the queue object. The set holds the operation and the operation holds
    // the set; finish() breaks this circle.
    std::shared_ptr<QZVOperationQueue::Members> queue;
    std::stop_source stop;
    mutable std::mutex mutex;
    Work work;
    // Says that start() has nothing left to do, not that work is running: cancel() and chain() set
    // it, too.
    bool hasStarted = false;
    std::optional<Outcome> outcome;
    // Filled only while there is no outcome; finish() takes all of it.
    std::vector<std::function<void()>> next;
    double fraction = 0;
    std::function<void(double)> progress;
};

QZVOperation::QZVOperation() : d_(std::make_shared<State>()) {}

bool QZVOperation::start() {
    Work work;
    {
        const std::lock_guard lock(d_->mutex);
        // The flag is read and set in one go under the lock, so of several callers only one gets
        // the work.
        if (std::exchange(d_->hasStarted, true) || d_->outcome)
            return false;
        work = std::exchange(d_->work, {});
    }
    platform::runInBackground([self = shared_from_this(), work = std::move(work)] { self->run(work); });
    return true;
}

void QZVOperation::run(const Work& work) {
    adopt(work(d_->stop.get_token()));
}

void QZVOperation::adopt(const Result& result) {
    // An operation as the result: this one ends when that one does, with the same outcome. It
    // isn't started here, so whoever returns it must see to that. A null pointer falls through and
    // ends as a success with an empty value.
    if (const auto* const origin = std::get_if<Ptr>(&result); origin && *origin) {
        (*origin)->whenFinished(
            [self = shared_from_this(), origin = *origin] { self->finish(origin->outcome()); });
        return;
    }
    const auto* const error = std::get_if<LQError>(&result);
    const auto* const value = std::get_if<QVariant>(&result);
    // Work that succeeds in spite of a stop request keeps its success. After such a request any
    // error counts as a cancellation, whatever its code.
    finish({value ? *value : QVariant(), error ? std::optional(*error) : std::nullopt,
            error && d_->stop.stop_requested()});
}

// Work that has begun only sees the stop request and ends in its own time. Otherwise this takes
// the place of start(), which then returns false, and finishes at once. A chained operation counts
// as started, so it ends only after the one before it, which isn't cancelled along with it.
void QZVOperation::cancel() {
    d_->stop.request_stop();
    {
        const std::lock_guard lock(d_->mutex);
        if (std::exchange(d_->hasStarted, true))
            return;
    }
    finish({{}, operationCancelled(), true});
}

void QZVOperation::finish(Outcome outcome) {
    // Erasing from the set may drop the last other reference while members are still in use.
    const Ptr self = shared_from_this();
    std::vector<std::function<void()>> next;
    {
        const std::lock_guard lock(d_->mutex);
        // The first outcome stays; later ones are ignored.
        if (d_->outcome)
            return;
        d_->outcome = std::move(outcome);
        d_->work = {};
        d_->progress = {};
        next.swap(d_->next);
    }
    // Outside the lock, since a step calls outcome(), which takes the same mutex.
    for (const auto& step : next)
        step();
    next.clear(); // what the steps hold goes before the queue may
    const std::lock_guard lock(d_->queue->mutex);
    d_->queue->running.erase(self);
    if (d_->queue->running.empty())
        d_->queue->empty.notify_all();
}

void QZVOperation::whenFinished(std::function<void()> next) {
    {
        // Looking for the outcome and storing the step share one lock; otherwise finish() could
        // come between them and the step would never run. With an outcome there already, the step
        // runs on the caller's thread.
        const std::lock_guard lock(d_->mutex);
        if (!d_->outcome) {
            d_->next.push_back(std::move(next));
            return;
        }
    }
    next();
}

QZVOperation::Ptr QZVOperation::chain(Type type, Step step) {
    const Ptr following(new QZVOperation);
    following->d_->queue = d_->queue;
    following->d_->hasStarted = true; // it only waits
    {
        // Entered before the previous operation ends, so the queue doesn't look empty between two
        // links of a chain.
        const std::lock_guard lock(d_->queue->mutex);
        d_->queue->running.insert(following);
    }
    whenFinished([previous = shared_from_this(), following, type, step = std::move(step)] {
        // A cancelled `then` or `recover` doesn't run its step, whereas `finally` does.
        if (type != Finally && following->d_->stop.stop_requested())
            return following->finish({{}, operationCancelled(), true});
        const Outcome before = previous->outcome();
        const bool failed = before.error || before.isCancelled;
        // When A fails in A.then(B).recover(C), B is passed over with A's error and C runs. When A
        // succeeds and B does, too, C is passed over with B's value. A cancellation counts as
        // failed here, so it also lets C run.
        if ((type == Then && failed) || (type == Recover && !failed)) {
            // A cancellation is no failure of those who come after it.
            following->finish(
                {before.value, before.isCancelled ? std::nullopt : before.error, before.isCancelled});
            return;
        }
        // A step may take long, so it keeps neither the thread that finished the previous
        // operation nor the caller of chain().
        platform::runInBackground([previous, following, type, step, before] {
            const Result result = step(*previous);
            if (type != Finally)
                return following->adopt(result);
            // An operation returned by a `finally` step is only waited for. What the step yields,
            // even an error, is dropped, and the outcome from before goes on.
            if (const auto* const origin = std::get_if<Ptr>(&result); origin && *origin)
                (*origin)->whenFinished([following, before] { following->finish(before); });
            else
                following->finish(before);
        });
    });
    return following;
}

QZVOperation::Ptr QZVOperation::then(Step step) {
    return chain(Then, std::move(step));
}

QZVOperation::Ptr QZVOperation::recover(Step step) {
    return chain(Recover, std::move(step));
}

QZVOperation::Ptr QZVOperation::finally(Step step) {
    return chain(Finally, std::move(step));
}

QZVOperation::Outcome QZVOperation::outcome() const {
    const std::lock_guard lock(d_->mutex);
    // Before the end this is an empty outcome, without an error; isFinished() tells it from a
    // success.
    return d_->outcome ? *d_->outcome : Outcome();
}

bool QZVOperation::isFinished() const {
    const std::lock_guard lock(d_->mutex);
    return d_->outcome.has_value();
}

bool QZVOperation::isRunning() const {
    const std::lock_guard lock(d_->mutex);
    return d_->hasStarted && !d_->outcome;
}

bool QZVOperation::isCancelled() const {
    return outcome().isCancelled;
}

bool QZVOperation::succeeded() const {
    // Locks three times, which does no harm, as an outcome never changes once it is set. After a
    // cancelled predecessor error() may be empty, so the flag is needed as well.
    return isFinished() && !outcome().error && !outcome().isCancelled;
}

std::optional<LQError> QZVOperation::error() const {
    return outcome().error;
}

QVariant QZVOperation::value() const {
    return outcome().value;
}

void QZVOperation::setProgress(double fraction) {
    std::function<void(double)> handler;
    {
        const std::lock_guard lock(d_->mutex);
        d_->fraction = fraction;
        // Copied, so that it can be called after the lock is released. A call that has got this
        // far may still arrive after the end.
        handler = d_->progress;
    }
    if (handler)
        handler(fraction);
}

double QZVOperation::progress() const {
    const std::lock_guard lock(d_->mutex);
    // 1 means ended, after a failure or a cancellation, too.
    return d_->outcome ? 1 : d_->fraction;
}

void QZVOperation::setProgressHandler(std::function<void(double)> handler) {
    const std::lock_guard lock(d_->mutex);
    // After the end finish() would no longer clear the handler, so it isn't kept.
    if (!d_->outcome)
        d_->progress = std::move(handler);
}

QZVOperationQueue::QZVOperationQueue() : members_(std::make_shared<Members>()) {}

void QZVOperationQueue::close() {
    std::set<QZVOperation::Ptr> running;
    {
        const std::lock_guard lock(members_->mutex);
        members_->closed = true;
        // A copy, because cancel() may finish an operation at once, which erases it from the set
        // under this same mutex.
        running = members_->running;
    }
    for (const auto& operation : running)
        operation->cancel();
    std::unique_lock lock(members_->mutex);
    if (members_->running.empty())
        return; // when the process ends, the pool may have gone first
    const platform::LentPlace lent;
    members_->empty.wait(lock, [this] { return members_->running.empty(); });
}

bool QZVOperationQueue::isIdle() const {
    const std::lock_guard lock(members_->mutex);
    // Operations that wait for start() don't count, but chained ones do. Each one's mutex is taken
    // while the queue's is held, so the reverse order would risk a deadlock.
    return std::ranges::none_of(members_->running, &QZVOperation::isRunning,
                                [](const auto& operation) -> const QZVOperation& { return *operation; });
}

QZVOperation::Ptr QZVOperationQueue::operation(QZVOperation::Work work) {
    const QZVOperation::Ptr operation(new QZVOperation);
    operation->d_->queue = members_;
    operation->d_->work = std::move(work);
    bool closed = false;
    {
        const std::lock_guard lock(members_->mutex);
        members_->running.insert(operation);
        // Read under the same lock as the insertion: either close() finds the operation in the
        // set, or its flag is seen here. The cancelling waits until the lock is released, as
        // finish() takes it, too.
        closed = members_->closed;
    }
    if (closed)
        operation->cancel();
    return operation;
}

QZVOperation::Ptr QZVOperationQueue::resolved(const QVariant& value) {
    const auto done = operation({});
    // In a closed queue the operation has been cancelled already, so this changes nothing and the
    // caller gets a cancelled one.
    done->finish({value, {}, false});
    return done;
}

QZVOperation::Ptr QZVOperationQueue::rejected(const LQError& error) {
    const auto done = operation({});
    // Not marked as cancelled, so the error is passed on along a chain until a `recover` takes it.
    done->finish({{}, error, false});
    return done;
}
