#include "platform/UserNotification.h"

#include "platform/Paths.h"

#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

const QString service = u"org.freedesktop.Notifications"_s;
const QString path = u"/org/freedesktop/Notifications"_s;
constexpr int largestSide = 256; // the whole picture travels over the bus

// As the desktop wants pictures: (iiibiiay), rows of red, green, blue and alpha.
struct ImageData {
    QImage image;
};

QDBusArgument& operator<<(QDBusArgument& argument, const ImageData& data) {
    const QImage& image = data.image;
    argument.beginStructure();
    argument << image.width() << image.height() << int(image.bytesPerLine()) << true << 8 << 4
             << QByteArray(reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes());
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, ImageData&) {
    return argument; // never received
}

} // namespace

} // namespace platform

Q_DECLARE_METATYPE(platform::ImageData)

namespace platform {

class UserNotificationService : public QObject {
    Q_OBJECT
public:
    explicit UserNotificationService(UserNotification& owner) : owner_(owner) {
        qDBusRegisterMetaType<ImageData>();
        QDBusConnection bus = QDBusConnection::sessionBus();
        bus.connect(service, path, service, u"ActionInvoked"_s, this, SLOT(actionInvoked(uint, QString)));
        bus.connect(service, path, service, u"NotificationClosed"_s, this, SLOT(closed(uint, uint)));
    }

    void deliver(const UserNotification::Content& content) {
        QVariantMap hints{{u"desktop-entry"_s, paths::bundleIdentifier()}};
        if (!content.image.isNull()) {
            QImage image = content.image.convertToFormat(QImage::Format_RGBA8888);
            if (std::max(image.width(), image.height()) > largestSide)
                image = image.scaled(largestSide, largestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            hints[u"image-data"_s] = QVariant::fromValue(ImageData{image});
        }
        QDBusMessage call = QDBusMessage::createMethodCall(service, path, service, u"Notify"_s);
        call << QGuiApplication::applicationDisplayName() << shown_ << QString() << content.title
             << content.text.toHtmlEscaped()
             << QStringList{u"default"_s, content.title, u"next"_s, content.buttonTitle} << hints << -1;
        auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QDBusPendingReply<uint> identifier = *answer;
            if (identifier.isValid())
                shown_ = identifier;
            answer->deleteLater();
        });
    }

private slots:
    void actionInvoked(uint identifier, const QString& action) {
        if (identifier != shown_ || shown_ == 0)
            return;
        if (action == "next"_L1)
            emit owner_.buttonClicked();
        else
            emit owner_.clicked();
    }
    void closed(uint identifier, uint) {
        if (identifier == shown_)
            shown_ = 0;
    }

private:
    UserNotification& owner_;
    uint shown_ = 0; // none
};

UserNotification::UserNotification(QObject* parent)
    : QObject(parent), service_(std::make_unique<UserNotificationService>(*this)) {}

UserNotification::~UserNotification() = default;

void UserNotification::deliver(const Content& content) {
    service_->deliver(content);
}

} // namespace platform

#include "UserNotification.moc"
