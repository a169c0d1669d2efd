#pragma once

#include "Storage/LQConfigService.h"
#include "platform/NotificationCenter.h"

// One setting: its key in LQConfigService, its type and its default. Nothing is
// cached and no value is checked. From any thread.
template <class T>
struct LQSetting {
    const char* key;
    T byDefault;

    // The first reading stores the default, which announces it like any change.
    T operator()() const {
        const QVariant stored = LQConfigService::configForKey(key);
        if (stored.isValid())
            return stored.value<T>();
        set(byDefault);
        return byDefault;
    }

    // Announced also when the value stays the same. A null text or an invalid
    // colour brings the default back.
    void set(const T& value) const {
        const bool none = [&] {
            if constexpr (requires { value.isValid(); })
                return !value.isValid();
            else if constexpr (requires { value.isNull(); })
                return value.isNull();
            return false;
        }();
        LQConfigService::setConfig(none ? QVariant() : QVariant::fromValue(value), key);
    }

    // Calls back with the new value on the main thread after every change, as long as `observer` lives.
    void observe(QObject* observer, std::function<void(T)> handler) const {
        platform::NotificationCenter::defaultCenter().addObserver(
            observer, LQConfigService::notificationName(key),
            [setting = *this, handler = std::move(handler)](const auto&) { handler(setting()); });
    }
};
