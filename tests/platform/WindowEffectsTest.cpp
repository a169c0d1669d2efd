#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <cstring>

using namespace testing;

namespace {

// Hears what windows ask of the window manager, in its place.
struct WindowEffectsTest : Test {
    using Request = std::array<uint32_t, 5>;

    WindowEffectsTest() {
        hear(XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
        window.setWindowFlags(Qt::Tool | Qt::WindowDoesNotAcceptFocus);
        window.show();
    }
    ~WindowEffectsTest() override {
        for (const char* const name : {"_NET_SUPPORTING_WM_CHECK", "_GTK_WORKAREAS_D0"})
            xcb_delete_property(x11, root, atom(name));
        atom("any");
        xcb_disconnect(x11);
    }

    void hear(uint32_t events) const {
        xcb_change_window_attributes(x11, root, XCB_CW_EVENT_MASK, &events);
        atom("any"); // returns when the display has done the above
    }
    xcb_atom_t atom(const char* name) const {
        const auto question = xcb_intern_atom(x11, 0, uint16_t(std::strlen(name)), name);
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> answer(
            xcb_intern_atom_reply(x11, question, nullptr), &std::free);
        return answer->atom;
    }
    std::vector<xcb_atom_t> property(const char* name) const { return property(name, window.winId()); }
    std::vector<xcb_atom_t> property(const char* name, WId id) const {
        const auto question = xcb_get_property(x11, 0, xcb_window_t(id), atom(name), XCB_ATOM_ANY, 0, 100);
        const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> answer(
            xcb_get_property_reply(x11, question, nullptr), &std::free);
        const auto* const first = static_cast<const xcb_atom_t*>(xcb_get_property_value(answer.get()));
        return {first, first + answer->value_len};
    }
    void setOfRoot(const char* name, const std::vector<uint32_t>& values) const {
        xcb_change_property(x11, XCB_PROP_MODE_REPLACE, root, atom(name), XCB_ATOM_CARDINAL, 32,
                            uint32_t(values.size()), values.data());
        atom("any"); // returns when the display has done the above
    }
    // As if this one managed the windows.
    void nameManager(std::string_view name) const {
        xcb_change_property(x11, XCB_PROP_MODE_REPLACE, root, atom("_NET_WM_NAME"), atom("UTF8_STRING"), 8,
                            uint32_t(name.size()), name.data());
        setOfRoot("_NET_SUPPORTING_WM_CHECK", {root});
    }
    // The first that isn't heard yet.
    std::optional<Request> request(const char* name) const {
        const xcb_atom_t type = atom(name);
        std::optional<Request> found;
        (void)QTest::qWaitFor([&] {
            while (auto* const event = xcb_poll_for_event(x11)) {
                const auto* const message = reinterpret_cast<const xcb_client_message_event_t*>(event);
                if ((event->response_type & 0x7f) == XCB_CLIENT_MESSAGE && message->type == type &&
                    message->window == window.winId())
                    found = std::to_array(message->data.data32);
                std::free(event);
                if (found)
                    return true;
            }
            return false;
        });
        return found;
    }

    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    QWidget window;
};

} // namespace

TEST_F(WindowEffectsTest, ADetachedWindowBelongsToTheWholeDesktop) {
    ASSERT_FALSE(property("WM_TRANSIENT_FOR").empty());
    platform::detachFromApplication(window.windowHandle());
    EXPECT_EQ(request("_NET_WM_STATE"),
              (Request{1, atom("_NET_WM_STATE_STICKY"), atom("_NET_WM_STATE_SKIP_TASKBAR"), 1}));
    EXPECT_EQ(request("_NET_WM_DESKTOP"), (Request{0xffffffff, 1}));
    EXPECT_TRUE(property("WM_TRANSIENT_FOR").empty());
    EXPECT_EQ(property("WM_HINTS").back(), window.winId()) << "leads a group of its own";
}

// What is marked as "above" lies on other programs' films there, or keeps their new windows in the back.
TEST_F(WindowEffectsTest, StaysOnTopWithoutTheMarkThatGetsInOthersWay) {
    enum Way { Marked, Panel, LiftedByPanel };
    const struct {
        const char* manager;
        Way lyrics, strip;
    } cases[] = {
        {"GNOME Shell", LiftedByPanel, Panel}, {"Xfwm4", Marked, LiftedByPanel}, {"KWin", Marked, Marked}};
    const auto isPanel = [&](WId id) {
        return property("_NET_WM_WINDOW_TYPE", id).front() == atom("_NET_WM_WINDOW_TYPE_DOCK");
    };
    const auto wayOf = [&](void (*stay)(QWidget*)) {
        QWidget shown(nullptr, Qt::Tool);
        stay(&shown);
        shown.show();
        platform::detachFromApplication(shown.windowHandle());
        const auto owner = property("WM_TRANSIENT_FOR", shown.winId());
        const bool isMarked =
            std::ranges::count(property("_NET_WM_STATE", shown.winId()), atom("_NET_WM_STATE_ABOVE"));
        EXPECT_EQ(isMarked, owner.empty() && !isPanel(shown.winId()));
        return isPanel(shown.winId())                     ? Panel
               : !owner.empty() && isPanel(owner.front()) ? LiftedByPanel
                                                          : Marked;
    };
    for (const auto& [manager, lyrics, strip] : cases) {
        nameManager(manager);
        EXPECT_EQ(wayOf(platform::stayOnTop), lyrics) << manager;
        EXPECT_EQ(wayOf(platform::stayBelowFullScreen), strip) << manager;
    }
}

TEST_F(WindowEffectsTest, TellsWhatIsFreeOfEachScreen) {
    nameManager("GNOME Shell");
    const QRect screen = window.screen()->geometry();
    const auto width = uint32_t(screen.width()), height = uint32_t(screen.height());
    QRect free;
    platform::whenFreePartsChange(&window, [&] { free = platform::freePart(window.screen()); });
    setOfRoot("_GTK_WORKAREAS_D0", {width, 0, width, height, 0, 32, width, height - 32}); // another's first
    EXPECT_TRUE(QTest::qWaitFor([&] { return !free.isNull(); }));
    EXPECT_EQ(free, screen.adjusted(0, 32, 0, 0));
}

// Some desktops give the keyboard to whatever offers to take it.
TEST_F(WindowEffectsTest, AWindowThatComesUpLeavesTheKeyboardAlone) {
    platform::watchWindowsComeUp();
    window.hide();
    window.show();
    EXPECT_FALSE(std::ranges::count(property("WM_PROTOCOLS"), atom("WM_TAKE_FOCUS")));
    EXPECT_TRUE(std::ranges::count(property("WM_PROTOCOLS"), atom("WM_DELETE_WINDOW")));
}

TEST_F(WindowEffectsTest, AWindowThatI3PutsBesideItsPlaceAsksForItAgain) {
    nameManager("i3");
    platform::watchWindowsComeUp();
    window.hide();
    window.move(300, 200);
    hear(XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
    window.show();
    bool isUp = false;
    QPoint place;
    EXPECT_TRUE(QTest::qWaitFor([&] {
        while (const std::unique_ptr<xcb_generic_event_t, decltype(&std::free)> event{xcb_poll_for_event(x11),
                                                                                      &std::free}) {
            const auto* const asked = reinterpret_cast<const xcb_configure_request_event_t*>(event.get());
            if (event->response_type == XCB_MAP_REQUEST)
                isUp = true;
            else if (event->response_type == XCB_CONFIGURE_REQUEST && isUp)
                place = {asked->x, asked->y};
        }
        return !place.isNull();
    }));
    EXPECT_EQ(place, QPoint(300, 200));
}

// They forget the size to go back to, or the other state, when that is taken away meanwhile.
TEST_F(WindowEffectsTest, AsksForOneStateAndLeavesTheOthersAlone) {
    xcb_set_selection_owner(x11, xcb_window_t(window.winId()), atom("WM_S0"), XCB_CURRENT_TIME);
    const auto vertically = atom("_NET_WM_STATE_MAXIMIZED_VERT"),
               horizontally = atom("_NET_WM_STATE_MAXIMIZED_HORZ"),
               fullScreen = atom("_NET_WM_STATE_FULLSCREEN");
    const std::tuple<Qt::WindowState, bool, Request> cases[] = {
        {Qt::WindowMaximized, true, {1, vertically, horizontally, 1}},
        {Qt::WindowFullScreen, true, {1, fullScreen, 0, 1}},
        {Qt::WindowFullScreen, false, {0, fullScreen, 0, 1}},
        {Qt::WindowMaximized, false, {0, vertically, horizontally, 1}},
    };
    for (const auto& [state, on, expected] : cases) {
        platform::changeState(&window, state, on);
        EXPECT_EQ(window.windowState().testFlag(state), on);
        EXPECT_EQ(request("_NET_WM_STATE"), expected);
    }
}

// Some desktops refuse a request that is older than the last click in another application.
TEST_F(WindowEffectsTest, ComesToTheFrontWhateverWasClickedSince) {
    platform::bringToFront(&window);
    EXPECT_EQ(request("_NET_ACTIVE_WINDOW"), Request{});
}
