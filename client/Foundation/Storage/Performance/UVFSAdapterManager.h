#pragma once

#include <memory>
#include <mutex>
#include <typeindex>
#include <unordered_map>

// Outside services that the storage uses when the application registers them, by
// the interface that they implement:
//
//     UVFSAdapterManager::sharedManager().injectImp<UVFSLoggerProtocol>(logger);
//
// From any thread.
class UVFSAdapterManager {
public:
    static UVFSAdapterManager& sharedManager() {
        static UVFSAdapterManager manager;
        return manager;
    }

    // Takes the place of an earlier one; null changes nothing.
    template <class Protocol>
    void injectImp(std::shared_ptr<Protocol> imp) {
        const std::lock_guard lock(mutex_);
        if (imp)
            imps_[typeid(Protocol)] = std::move(imp);
    }

    template <class Protocol>
    std::shared_ptr<Protocol> adapterImp() {
        const std::lock_guard lock(mutex_);
        const auto found = imps_.find(typeid(Protocol));
        return found == imps_.end() ? nullptr : std::static_pointer_cast<Protocol>(found->second);
    }

private:
    std::mutex mutex_;
    std::unordered_map<std::type_index, std::shared_ptr<void>> imps_;
};
