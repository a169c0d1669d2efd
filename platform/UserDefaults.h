#pragma once

#include <QString>
#include <QVariant>

#include <memory>

namespace platform {

// Small typed values that outlive the run: numbers, texts, bytes, dates, lists
// and maps. One file, replaced as a whole, so that a crash leaves the old or
// the new state. Values are in memory at once and on disk shortly after;
// synchronize() waits for that, and the application calls it when it ends.
// Callable from any thread.
class UserDefaults {
public:
    static UserDefaults& standard();

    explicit UserDefaults(const QString& path);
    ~UserDefaults();

    QVariant value(const QString& key, const QVariant& fallback = {}) const;
    bool contains(const QString& key) const;
    void setValue(const QString& key, const QVariant& value); // an invalid value removes the key
    void remove(const QString& key);
    bool synchronize(); // false: the file could not be written

private:
    struct Private;
    std::unique_ptr<Private> d_;
};

} // namespace platform
