#pragma once

#include <QObject>
#include <QString>
#include <QVariantMap>

#include <functional>
#include <memory>

namespace platform {

struct Notification {
    QString name;
    const QObject* sender = nullptr;
    QVariantMap userInfo;
};

// Named announcements between modules that don't know each other.
//
// post() calls every observer on the posting thread before it returns. An
// observation ends with its observer object or with removeObserver(); one that
// is removed while a notification is on its way is no longer called by it.
class NotificationCenter {
public:
    using Handler = std::function<void(const Notification&)>;

    static NotificationCenter& defaultCenter();

    NotificationCenter();
    ~NotificationCenter();

    // With a `sender`, only its notifications are delivered.
    void addObserver(QObject* observer, const QString& name, Handler handler,
                     const QObject* sender = nullptr);
    void removeObserver(QObject* observer, const QString& name = {});
    void post(const QString& name, const QObject* sender = nullptr, const QVariantMap& userInfo = {});

private:
    struct Private;
    std::shared_ptr<Private> d_;
};

} // namespace platform
