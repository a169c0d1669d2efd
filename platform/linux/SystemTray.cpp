#include "platform/SystemTray.h"

#include "XcbConnection.h"

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>
#include <QDBusVariant>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

// Trays are on the session bus or, of an older kind, known to the X server. Qt looks
// for one of the first kind when the first icon is made, and never again.
const QString icons = u"org.kde.StatusNotifierWatcher"_s;
const QString iconsPath = u"/StatusNotifierWatcher"_s;
constexpr const char* x11Tray = "_NET_SYSTEM_TRAY_S0";

class TrayArrival : public QObject, private QAbstractNativeEventFilter {
    Q_OBJECT
public:
    TrayArrival(QObject* context, std::function<void()> done) : QObject(context), done_(std::move(done)) {
        auto bus = QDBusConnection::sessionBus();
        auto* const service =
            new QDBusServiceWatcher(icons, bus, QDBusServiceWatcher::WatchForRegistration, this);
        connect(service, &QDBusServiceWatcher::serviceRegistered, this, &TrayArrival::askBus);
        // The panel that shows the icons may follow later than the list of them.
        bus.connect(icons, iconsPath, icons, u"StatusNotifierHostRegistered"_s, this, SLOT(askBus()));
        askBus();
        if (x11Connection()) {
            managerAtom_ = x11Atom("MANAGER");
            trayAtom_ = x11Atom(x11Tray);
            qApp->installNativeEventFilter(this);
        }
    }

private slots:
    void askBus() {
        auto get =
            QDBusMessage::createMethodCall(icons, iconsPath, u"org.freedesktop.DBus.Properties"_s, u"Get"_s);
        get << icons << u"IsStatusNotifierHostRegistered"_s;
        get.setAutoStartService(false);
        auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(get), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QDBusPendingReply<QDBusVariant> reply = *answer;
            answer->deleteLater();
            if (!reply.isError() && reply.value().variant().toBool())
                arrived();
        });
    }

private:
    // A new owner of such a selection tells everybody.
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        const auto* const event = static_cast<const xcb_client_message_event_t*>(message);
        if (type == "xcb_generic_event_t" && (event->response_type & 0x7f) == XCB_CLIENT_MESSAGE &&
            event->type == managerAtom_ && event->data.data32[1] == trayAtom_)
            QMetaObject::invokeMethod(this, &TrayArrival::arrived, Qt::QueuedConnection);
        return false;
    }

    void arrived() {
        if (const auto done = std::exchange(done_, nullptr)) {
            deleteLater();
            done();
        }
    }

    std::function<void()> done_;
    xcb_atom_t managerAtom_ = XCB_ATOM_NONE, trayAtom_ = XCB_ATOM_NONE;
};

} // namespace

void whenTrayIsThere(QObject* context, std::function<void()> done) {
    if (x11Connection() && isX11SelectionOwned(x11Tray))
        done();
    else
        new TrayArrival(context, std::move(done));
}

} // namespace platform

#include "SystemTray.moc"
