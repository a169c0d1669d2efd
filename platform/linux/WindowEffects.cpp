#include "XcbConnection.h"
#include "XcbReply.h"

#include "platform/WindowEffects.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QHash>
#include <QPointer>
#include <QRegion>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

bool isWayland() {
    return QGuiApplication::platformName().startsWith("wayland"_L1);
}

xcb_window_t rootWindow(xcb_connection_t* x11) {
    return xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
}

template <class Value>
std::vector<Value> propertyOf(xcb_window_t window, const char* name) {
    xcb_connection_t* const x11 = x11Connection();
    const auto question = xcb_get_property(x11, 0, window, x11Atom(name), XCB_ATOM_ANY, 0, 100);
    const auto answer = own(xcb_get_property_reply(x11, question, nullptr));
    if (!answer)
        return {};
    const auto* const first = static_cast<const Value*>(xcb_get_property_value(answer.get()));
    return {first, first + size_t(xcb_get_property_value_length(answer.get())) / sizeof(Value)};
}

void askWindowManager(xcb_window_t window, const char* request, std::initializer_list<uint32_t> data) {
    xcb_connection_t* const x11 = x11Connection();
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = x11Atom(request);
    std::ranges::copy(data, message.data.data32);
    xcb_send_event(x11, 0, rootWindow(x11),
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&message));
}

// XDG_CURRENT_DESKTOP may name GNOME also where i3 or metacity manages the windows.
std::string windowManager() {
    if (!x11Connection())
        return {};
    const auto manager = propertyOf<xcb_window_t>(rootWindow(x11Connection()), "_NET_SUPPORTING_WM_CHECK");
    if (manager.empty())
        return {};
    const auto name = propertyOf<char>(manager.front(), "_NET_WM_NAME");
    return {name.begin(), name.end()};
}

// Where a window that is merely "on top" keeps other programs' new windows behind the one in use.
bool isMutterOrRelative() {
    constexpr std::string_view names[] = {"GNOME Shell", "Mutter (Muffin)", "Mutter(Budgie)",
                                          "Metacity (Marco)", "Metacity"};
    return std::ranges::count(names, windowManager()) != 0;
}

// Qt has every window offer to take the keyboard. awesome gives it to each that comes up, mutter to the
// topmost when another goes; if that one then declines, it is where nobody types.
void withdrawOfferToTakeFocus(xcb_window_t window) {
    auto protocols = propertyOf<xcb_atom_t>(window, "WM_PROTOCOLS");
    std::erase(protocols, x11Atom("WM_TAKE_FOCUS"));
    xcb_change_property(x11Connection(), XCB_PROP_MODE_REPLACE, window, x11Atom("WM_PROTOCOLS"),
                        XCB_ATOM_ATOM, 32, uint32_t(protocols.size()), protocols.data());
}

// i3 puts what comes up beside its place, by the width of a frame, and exactly there when it is asked once
// more. KWin, asked so, would no longer restore a maximised window.
void askAgainForPlace(xcb_window_t window) {
    const auto hints = propertyOf<uint32_t>(window, "WM_NORMAL_HINTS"); // Qt keeps the request there
    constexpr uint32_t hasPlace = 1;
    if (hints.size() < 3 || !(hints[0] & hasPlace))
        return;
    xcb_configure_window(x11Connection(), window, XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y, &hints[1]);
    xcb_flush(x11Connection());
}

class WindowsThatComeUp : public QObject {
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Show) { // before the desktop hears of it
            const auto* const window = qobject_cast<QWindow*>(watched);
            if (window && window->flags() & Qt::WindowDoesNotAcceptFocus)
                withdrawOfferToTakeFocus(xcb_window_t(window->winId()));
        } else if (event->type() == QEvent::ShowToParent && watched->isWidgetType()) { // and after
            const auto* const widget = static_cast<QWidget*>(watched);
            const bool isInTray = widget->windowFlags() & Qt::X11BypassWindowManagerHint;
            if (widget->isWindow() && !isInTray && windowManager() == "i3")
                askAgainForPlace(xcb_window_t(widget->winId()));
        }
        return false;
    }
};

void makePanel(QWidget* window) {
    (void)window->winId(); // Qt heeds the next only of a window that exists
    window->setAttribute(Qt::WA_X11NetWmWindowTypeDock);
}

// Lifts its owner: mutter, its relatives and Xfce have a window lie as high as the panel that it belongs to.
// Nobody sees this one.
class LiftingPanel : public QObject {
public:
    explicit LiftingPanel(QWidget* owner) : QObject(owner), owner_(owner) {
        panel_.setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
        panel_.setAttribute(Qt::WA_ShowWithoutActivating);
        panel_.setFixedSize(1, 1);
        panel_.setMask(QRect(-9, -9, 1, 1));
        makePanel(&panel_);
        owner->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Move) {
            panel_.move(owner_->pos()); // else a film on another screen would lower the owner
        } else if (event->type() == QEvent::Show) {
            panel_.show();
            owner_->windowHandle()->setTransientParent(panel_.windowHandle());
        } else if (event->type() == QEvent::Hide) {
            panel_.hide();
        }
        return false;
    }

    QWidget* const owner_;
    QWidget panel_;
};

constexpr const char* freePartOfEachScreen = "_GTK_WORKAREAS_D0"; // on the first workspace

class FreePartsThatChange : public QObject, private QAbstractNativeEventFilter {
public:
    FreePartsThatChange(QObject* context, std::function<void()> changed)
        : QObject(context), changed_(std::move(changed)), parts_(x11Atom(freePartOfEachScreen)) {
        qApp->installNativeEventFilter(this);
    }

private:
    // Qt listens to the root window, too.
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        const auto* const event = static_cast<const xcb_property_notify_event_t*>(message);
        if (type == "xcb_generic_event_t" && (event->response_type & 0x7f) == XCB_PROPERTY_NOTIFY &&
            event->atom == parts_)
            QMetaObject::invokeMethod(this, changed_, Qt::QueuedConnection);
        return false;
    }

    const std::function<void()> changed_;
    const xcb_atom_t parts_;
};

} // namespace

bool canSeeThroughWindows() {
    if (!x11Connection())
        return isWayland();
    return isX11SelectionOwned("_NET_WM_CM_S0"); // by the screen's compositing manager
}

bool honorsToolWindows() {
    return !isWayland() && !qEnvironmentVariableIsSet("SWAYSOCK"); // sway treats X11's windows no better
}

Qt::WindowFlags passiveWindow() {
    // A tool tip does so on every desktop, but covers all windows.
    return (honorsToolWindows() ? Qt::Tool : Qt::ToolTip) | Qt::FramelessWindowHint |
           Qt::WindowDoesNotAcceptFocus;
}

bool tilesWindows() {
    return isWayland() && qEnvironmentVariableIsSet("SWAYSOCK");
}

void changeState(QWidget* window, Qt::WindowState state, bool on) {
    const Qt::WindowStates states = window->windowState().setFlag(state, on);
    if (states == window->windowState())
        return;
    if (!window->isVisible() || !x11Connection() || !isX11SelectionOwned("WM_S0"))
        return window->setWindowState(states);
    // Qt takes all states away and sets them anew. On that GNOME forgets the size to go back to, Openbox
    // that the window was maximised, and KWin shows it small for a moment.
    const auto id = xcb_window_t(window->winId());
    constexpr uint32_t iconic = 3, application = 1;
    if (state == Qt::WindowFullScreen)
        askWindowManager(id, "_NET_WM_STATE", {on, x11Atom("_NET_WM_STATE_FULLSCREEN"), 0, application});
    else if (state == Qt::WindowMaximized)
        askWindowManager(id, "_NET_WM_STATE",
                         {on, x11Atom("_NET_WM_STATE_MAXIMIZED_VERT"),
                          x11Atom("_NET_WM_STATE_MAXIMIZED_HORZ"), application});
    else if (on)
        askWindowManager(id, "WM_CHANGE_STATE", {iconic});
    else
        xcb_map_window(x11Connection(), id);
    xcb_flush(x11Connection());
    window->overrideWindowState(states);
}

bool isDesktopShown() {
    xcb_connection_t* const x11 = x11Connection();
    if (!x11)
        return false;
    const auto shown = propertyOf<uint32_t>(rootWindow(x11), "_NET_SHOWING_DESKTOP");
    return !shown.empty() && shown.front() != 0;
}

bool quitsByClosingWindows() {
    return windowManager() == "GNOME Shell";
}

void watchWindowsComeUp() {
    if (x11Connection())
        qApp->installEventFilter(new WindowsThatComeUp(qApp));
}

void detachFromApplication(const QWindow* window) {
    xcb_connection_t* const x11 = x11Connection();
    if (!x11)
        return;
    const auto id = xcb_window_t(window->winId());
    constexpr uint32_t add = 1, application = 1, everyWorkspace = 0xffffffff;
    // i3 and bspwm heed only "sticky", and i3 only as the first of the two.
    askWindowManager(
        id, "_NET_WM_STATE",
        {add, x11Atom("_NET_WM_STATE_STICKY"), x11Atom("_NET_WM_STATE_SKIP_TASKBAR"), application});
    askWindowManager(id, "_NET_WM_DESKTOP", {everyWorkspace, application});
    // Qt makes it transient for the whole application whenever it shows it, and KWin hides those.
    if (!window->transientParent())
        xcb_delete_property(x11, id, XCB_ATOM_WM_TRANSIENT_FOR);
    // Xfce minimises a tool window without a parent together with any other window of its group.
    if (auto hints = propertyOf<uint32_t>(id, "WM_HINTS"); !hints.empty()) {
        hints.back() = id; // leads a group of its own
        xcb_change_property(x11, XCB_PROP_MODE_REPLACE, id, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 32,
                            uint32_t(hints.size()), hints.data());
    }
    xcb_flush(x11);
}

void stayOnTop(QWidget* window) {
    if (isMutterOrRelative())
        new LiftingPanel(window);
    else
        window->setWindowFlag(Qt::WindowStaysOnTopHint);
}

void stayBelowFullScreen(QWidget* window) {
    if (isMutterOrRelative())
        makePanel(window); // one that is only lifted would lie on a film when it comes up later
    else if (windowManager() == "Xfwm4")
        new LiftingPanel(window); // which Xfce itself keeps off its own panels
    else
        window->setWindowFlag(Qt::WindowStaysOnTopHint);
}

QRect freePart(const QScreen* screen) {
    std::vector<int32_t> areas;
    if (isMutterOrRelative())
        areas = propertyOf<int32_t>(rootWindow(x11Connection()), freePartOfEachScreen);
    const QRect whole = screen->geometry();
    const QPoint corner = whole.topLeft(); // in pixels, unlike the rest
    const double scale = screen->devicePixelRatio();
    for (size_t i = 0; i + 3 < areas.size(); i += 4) {
        const QRect area(corner + (QPoint(areas[i], areas[i + 1]) - corner) / scale,
                         QSize(areas[i + 2], areas[i + 3]) / scale);
        if (area.intersects(whole))
            return area & whole;
    }
    return screen->availableGeometry(); // with several screens, the whole of each
}

void whenFreePartsChange(QObject* context, std::function<void()> changed) {
    if (isMutterOrRelative())
        new FreePartsThatChange(context, std::move(changed));
}

void bringToFront(QWidget* window) {
    window->raise();
    // Qt dates its request by the last event here. Where a click in another application
    // is newer, mutter and muffin refuse it; one without a date counts as made now.
    if (x11Connection())
        askWindowManager(xcb_window_t(window->winId()), "_NET_ACTIVE_WINDOW", {});
    window->activateWindow();
}

bool blurBehind(const QWidget* view, const QRegion& part) {
    // Each view's part of its window, which has one property for all of them.
    static QHash<const QObject*, std::pair<QPointer<QWidget>, QRegion>> parts;
    QWidget* const window = view->window();
    const bool wasBlurred = parts.contains(view);
    if (part.isEmpty() ? !wasBlurred : !canSeeThroughWindows())
        return false;
    xcb_connection_t* const x11 = x11Connection();
    const xcb_atom_t blur = x11 ? x11Atom("_KDE_NET_WM_BLUR_BEHIND_REGION") : xcb_atom_t(XCB_ATOM_NONE);
    if (blur == XCB_ATOM_NONE)
        return false;
    if (!part.isEmpty()) {
        // Compositors that know the property announce it on the root window.
        const auto question = xcb_get_property(x11, 0, rootWindow(x11), blur, XCB_ATOM_ANY, 0, 0);
        const auto announced = own(xcb_get_property_reply(x11, question, nullptr));
        if (!announced || announced->type == XCB_ATOM_NONE)
            return false;
    }
    if (!wasBlurred)
        QObject::connect(view, &QObject::destroyed, qApp, [view] { parts.remove(view); });
    parts[view] = {window, part.translated(view->mapTo(window, QPoint()))};

    QRegion whole;
    for (const auto& [itsWindow, itsPart] : std::as_const(parts))
        if (itsWindow == window)
            whole += itsPart;
    const double scale = window->devicePixelRatioF();
    std::vector<uint32_t> region;
    for (const QRect& rect : whole)
        for (const int value : {rect.x(), rect.y(), rect.width(), rect.height()})
            region.push_back(uint32_t(std::lround(value * scale)));
    const auto id = xcb_window_t(window->winId());
    if (region.empty()) // an empty one would stand for the whole window
        xcb_delete_property(x11, id, blur);
    else
        xcb_change_property(x11, XCB_PROP_MODE_REPLACE, id, blur, XCB_ATOM_CARDINAL, 32,
                            uint32_t(region.size()), region.data());
    xcb_flush(x11);
    return !part.isEmpty();
}

} // namespace platform
