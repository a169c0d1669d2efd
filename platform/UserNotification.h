#pragma once

#include <QImage>
#include <QObject>

#include <memory>

namespace platform {

// A message on the desktop, outside the application's windows. Main thread only.
// Where the desktop shows none, nothing happens.
class UserNotification : public QObject {
    Q_OBJECT
public:
    struct Content {
        QString title;
        QString text; // as it is, never markup
        QImage image; // may be null
        QString buttonTitle;
    };

    explicit UserNotification(QObject* parent = nullptr);
    ~UserNotification() override;

    void deliver(const Content& content); // in place of the one before

signals:
    void clicked(); // not on the button
    void buttonClicked();

private:
    std::unique_ptr<class UserNotificationService> service_;
};

} // namespace platform
