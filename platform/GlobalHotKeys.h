#pragma once

#include <QKeyCombination>
#include <QString>

#include <functional>
#include <memory>

namespace platform {

// A combination of keys that the application gets whichever window has the
// keyboard. It is the application's as long as this exists.
class GlobalHotKey {
public:
    virtual ~GlobalHotKey() = default;
};

// `released` runs on the main thread, once each time the combination is let go,
// however long it was held. Null: refused, because the keyboard has no such key,
// because the combination is somebody's already (also our own), or because the
// desktop has no such thing. Main thread only.
//
// Where the desktop asks the user first, it tells the purpose, and the keys may come later.
[[nodiscard]] std::unique_ptr<GlobalHotKey> grabGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                                             std::function<void()> released);

} // namespace platform
