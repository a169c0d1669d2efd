#include "platform/SystemTray.h"

#include <QDBusConnection>
#include <QTest>
#include <gtest/gtest.h>
#include <xcb/xcb.h>

namespace {

const QString service = "org.kde.StatusNotifierWatcher", path = "/StatusNotifierWatcher";

// The list of icons, which a panel may come to show.
class IconList : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.kde.StatusNotifierWatcher")
    Q_PROPERTY(bool IsStatusNotifierHostRegistered MEMBER hasPanel)
public:
    bool hasPanel = false;
signals:
    void StatusNotifierHostRegistered();
};

} // namespace

TEST(SystemTray, IsWaitedForOnTheBus) {
    QObject owner;
    int arrivals = 0;
    platform::whenTrayIsThere(&owner, [&] { ++arrivals; });
    auto bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "tray");
    IconList list;
    ASSERT_TRUE(bus.registerObject(path, &list,
                                   QDBusConnection::ExportAllProperties | QDBusConnection::ExportAllSignals));
    ASSERT_TRUE(bus.registerService(service));
    QTest::qWait(100);
    EXPECT_EQ(arrivals, 0); // there's no panel yet
    list.hasPanel = true;
    emit list.StatusNotifierHostRegistered();
    EXPECT_TRUE(QTest::qWaitFor([&] { return arrivals == 1; }));
    emit list.StatusNotifierHostRegistered();
    QTest::qWait(100);
    EXPECT_EQ(arrivals, 1);
    bus.unregisterService(service);
    QDBusConnection::disconnectFromBus("tray");
}

TEST(SystemTray, IsWaitedForAtTheXServer) {
    QObject owner;
    int arrivals = 0;
    const auto arrived = [&] { ++arrivals; };
    platform::whenTrayIsThere(&owner, arrived);
    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const auto atom = [&](const std::string& name) {
        auto* const reply =
            xcb_intern_atom_reply(x11, xcb_intern_atom(x11, 0, uint16_t(name.size()), name.c_str()), nullptr);
        const xcb_atom_t atom = reply->atom;
        std::free(reply);
        return atom;
    };
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    const xcb_window_t tray = xcb_generate_id(x11);
    xcb_create_window(x11, 0, tray, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
    const xcb_atom_t selection = atom("_NET_SYSTEM_TRAY_S0");
    xcb_set_selection_owner(x11, tray, selection, XCB_CURRENT_TIME);
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = root;
    event.type = atom("MANAGER");
    event.data.data32[1] = selection;
    event.data.data32[2] = tray;
    xcb_send_event(x11, 0, root, XCB_EVENT_MASK_STRUCTURE_NOTIFY, reinterpret_cast<const char*>(&event));
    xcb_flush(x11);
    EXPECT_TRUE(QTest::qWaitFor([&] { return arrivals == 1; }));
    platform::whenTrayIsThere(&owner, arrived);
    EXPECT_EQ(arrivals, 2); // at once
    xcb_disconnect(x11);
}

#include "SystemTrayTest.moc"
