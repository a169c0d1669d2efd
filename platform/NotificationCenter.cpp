/*
 * Delivers named notifications to their observers directly on the posting thread. addObserver()
 * files an observation under its name, and post() copies that name's list under the mutex but
 * calls the handlers after releasing it. Handlers can therefore add, remove or post themselves. An
 * observer's destruction removes all its observations.
 */
#include "NotificationCenter.h"

#include <QHash>
#include <QMutex>

#include <algorithm>
#include <atomic>
#include <vector>

namespace platform {

namespace {

struct Observation {
    QObject* observer;
    const QObject* sender;
    NotificationCenter::Handler handler;
    // Atomic because post() reads it without the mutex.
    std::atomic<bool> active{true};
};

} // namespace

struct NotificationCenter::Private {
    QMutex mutex;
    QHash<QString, std::vector<std::shared_ptr<Observation>>> byName;
    // One connection for each observer, however many names it observes.
    QHash<const QObject*, QMetaObject::Connection> lifetimes;

    // An empty name stands for all names. The walk covers the other lists too, to learn whether
    // the observer is still in one: removed from "a" but still under "b", it keeps its lifetime
    // connection.
    void remove(const QObject* observer, const QString& name) {
        const QMutexLocker lock(&mutex);
        bool stillObserving = false;
        for (auto list = byName.begin(); list != byName.end();) {
            if (name.isEmpty() || list.key() == name) {
                std::erase_if(list.value(), [&](const auto& observation) {
                    if (observation->observer != observer)
                        return false;
                    // A post() under way holds the same object in its copied list and will skip it
                    // if its turn hasn't come.
                    observation->active = false;
                    return true;
                });
            }
            stillObserving |= std::ranges::any_of(
                list.value(), [&](const auto& observation) { return observation->observer == observer; });
            list = list.value().empty() ? byName.erase(list) : std::next(list);
        }
        if (!stillObserving)
            QObject::disconnect(lifetimes.take(observer));
    }
};

NotificationCenter& NotificationCenter::defaultCenter() {
    static NotificationCenter center;
    return center;
}

NotificationCenter::NotificationCenter() : d_(std::make_shared<Private>()) {}
NotificationCenter::~NotificationCenter() = default;

void NotificationCenter::addObserver(QObject* observer, const QString& name, Handler handler,
                                     const QObject* sender) {
    auto observation = std::make_shared<Observation>();
    observation->observer = observer;
    observation->sender = sender;
    observation->handler = std::move(handler);

    const QMutexLocker lock(&d_->mutex);
    d_->byName[name].push_back(std::move(observation));
    if (!d_->lifetimes.contains(observer)) {
        // The centre may be gone before its observers are.
        d_->lifetimes.insert(observer, QObject::connect(observer, &QObject::destroyed,
                                                        [weak = std::weak_ptr(d_)](QObject* gone) {
                                                            // The lock also keeps the data alive until remove()
                                                            // is done.
                                                            if (const auto self = weak.lock())
                                                                self->remove(gone, {});
                                                        }));
    }
}

void NotificationCenter::removeObserver(QObject* observer, const QString& name) {
    d_->remove(observer, name);
}

void NotificationCenter::post(const QString& name, const QObject* sender, const QVariantMap& userInfo) {
    std::vector<std::shared_ptr<Observation>> observations;
    {
        const QMutexLocker lock(&d_->mutex);
        // An unknown name gives an empty list and adds no entry.
        observations = d_->byName.value(name);
    }
    const Notification notification{name, sender, userInfo};
    for (const auto& observation : observations) {
        // An observation without a sender accepts every sender. The flag is read just before each
        // call, so a handler can still remove observers further down the list.
        if (observation->active && (!observation->sender || observation->sender == sender))
            observation->handler(notification);
    }
}

} // namespace platform
