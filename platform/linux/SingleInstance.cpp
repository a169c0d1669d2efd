#include "platform/SingleInstance.h"

#include "platform/Paths.h"

#include <QDBusAbstractAdaptor>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QUrl>
#include <QVariantMap>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

const QString applicationInterface = u"org.freedesktop.Application"_s;

QString objectPath() {
    return u'/' + paths::bundleIdentifier().replace(u'.', u'/');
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
    if (!bus.isConnected())
        return true;
    // The object comes first: whoever sees the name may call at once.
    bus.registerObject(objectPath(), this);
    if (bus.registerService(paths::bundleIdentifier()))
        return true;
    bus.unregisterObject(objectPath());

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
    // A client that hangs must not keep the user from starting another one.
    return bus.call(call, QDBus::Block, 5000).type() == QDBusMessage::ErrorMessage;
}

} // namespace platform

#include "SingleInstance.moc"
