#include "platform/SingleInstance.h"

#include "platform/Paths.h"

#include <QDBusAbstractAdaptor>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDeadlineTimer>
#include <QThread>
#include <QUrl>
#include <QVariantMap>

#include <cerrno>
#include <cstdio>
#include <sys/file.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace platform {

namespace {

const QString applicationInterface = u"org.freedesktop.Application"_s;

QString objectPath() {
    return u'/' + paths::bundleIdentifier().replace(u'.', u'/');
}

// False: the running client doesn't answer.
bool handOver(const QStringList& files, const QString& actionName) {
    // What it is handed it does, however late. So it is first asked for something that only its main
    // thread can answer.
    const auto question = QDBusMessage::createMethodCall(
        paths::bundleIdentifier(), objectPath(), u"org.freedesktop.DBus.Introspectable"_s, u"Introspect"_s);
    auto bus = QDBusConnection::sessionBus();
    if (bus.call(question, QDBus::Block, 5000).type() == QDBusMessage::ErrorMessage)
        return false;
    const QString method = !actionName.isEmpty() ? u"ActivateAction"_s
                           : files.isEmpty()     ? u"Activate"_s
                                                 : u"Open"_s;
    auto call =
        QDBusMessage::createMethodCall(paths::bundleIdentifier(), objectPath(), applicationInterface, method);
    if (!actionName.isEmpty()) {
        call << actionName << QVariantList();
    } else if (!files.isEmpty()) {
        QStringList uris;
        for (const auto& file : files)
            uris << (file.startsWith(u'/') ? QUrl::fromLocalFile(file) : QUrl(file))
                        .toString(QUrl::FullyEncoded);
        call << uris;
    }
    call << QVariantMap();
    return bus.call(call).type() != QDBusMessage::ErrorMessage;
}

} // namespace

// The desktop's standard face of an application that runs once.
class ApplicationAdaptor : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Application")
public:
    explicit ApplicationAdaptor(SingleInstance* instance)
        : QDBusAbstractAdaptor(instance), instance_(instance) {}

public slots:
    void Activate(const QVariantMap& /*platformData*/) { emit instance_->activated(); }

    void Open(const QStringList& uris, const QVariantMap& /*platformData*/) {
        QStringList files;
        for (const QUrl url : uris)
            files << (url.isLocalFile() ? url.toLocalFile() : url.toString());
        emit instance_->openRequested(files);
    }

    void ActivateAction(const QString& name, const QVariantList& /*parameter*/,
                        const QVariantMap& /*platformData*/) {
        emit instance_->actionRequested(name);
    }

private:
    SingleInstance* instance_;
};

SingleInstance::SingleInstance(QObject* parent) : QObject(parent) {
    new ApplicationAdaptor(this);
}

bool SingleInstance::claim(const QStringList& files, const QString& actionName) {
    auto bus = QDBusConnection::sessionBus();
    bool isUnanswered = false;
    if (bus.isConnected()) {
        // The object comes first: whoever sees the name may call at once.
        bus.registerObject(objectPath(), this);
        if (!bus.registerService(paths::bundleIdentifier())) {
            if (handOver(files, actionName))
                return false;
            // Its owner is ending, or hangs. The name comes when it has gone.
            isUnanswered = true;
            bus.interface()->registerService(paths::bundleIdentifier(),
                                             QDBusConnectionInterface::QueueService);
        }
    }
    // A client that hangs must not keep the user from starting another one.
    if (lock() || isUnanswered)
        return true;
    std::fputs("Pelora is running already, but not on this session bus.\n", stderr);
    return false;
}

bool SingleInstance::lock() {
    // Not a QLockFile: after a crash and a change of the machine's name it would stay locked.
    lock_.setFileName(paths::clientApplicationSupport() + u"/running.lock"_s);
    if (!lock_.open(QIODevice::WriteOnly))
        return true;
    // A client that is ending still writes its files.
    const QDeadlineTimer patience(2s);
    while (flock(lock_.handle(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (patience.hasExpired())
            return false;
        QThread::msleep(20);
    }
    return true;
}

} // namespace platform

#include "SingleInstance.moc"
