#include "EventDelivery.h"

namespace tonvale {
namespace {

std::function<void(std::function<void()>)>& mainThreadRunner() {
    // Never destroyed: a player may still run while the process ends.
    static auto* const runner = new std::function<void(std::function<void()>)>;
    return *runner;
}

} // namespace

void setMainThreadRunner(std::function<void(std::function<void()>)> runner) {
    mainThreadRunner() = std::move(runner);
}

void EventDelivery::setDelegate(std::weak_ptr<KWMediaPlayerEventChangedProtocol> delegate) {
    std::lock_guard lock(receiver_->mutex);
    receiver_->delegate = std::move(delegate);
}

uint32_t EventDelivery::nextOpening() {
    return ++receiver_->opening;
}

void EventDelivery::post(uint32_t opening, int32_t message, int32_t first, int32_t second) {
    const auto deliver = [weak = std::weak_ptr(receiver_), opening,
                          event = KWMsgObject{message, first, second}] {
        const auto receiver = weak.lock();
        if (!receiver || (opening != receiver->opening && event.iMsg != player_message::stopped))
            return;
        std::unique_lock lock(receiver->mutex);
        const auto delegate = receiver->delegate.lock();
        lock.unlock();
        if (delegate)
            delegate->mediaPlayerEventChanged(event);
    };
    thread_.post([deliver] {
        if (mainThreadRunner())
            mainThreadRunner()(deliver);
        else
            deliver();
    });
}

} // namespace tonvale
