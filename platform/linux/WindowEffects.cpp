#include "XcbConnection.h"
#include "XcbReply.h"

#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QHash>
#include <QPointer>
#include <QRegion>
#include <QWidget>

#include <cmath>
#include <memory>
#include <vector>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

bool isWayland() {
    return QGuiApplication::platformName().startsWith("wayland"_L1);
}

} // namespace

bool canSeeThroughWindows() {
    if (!x11Connection())
        return isWayland();
    return isX11SelectionOwned("_NET_WM_CM_S0"); // by the screen's compositing manager
}

bool honorsToolWindows() {
    return !isWayland() && !qEnvironmentVariableIsSet("SWAYSOCK"); // sway treats X11's windows no better
}

void detachFromApplication(const QWidget* window) {
    xcb_connection_t* const x11 = x11Connection();
    if (!x11)
        return;
    // Qt makes it transient for the whole application whenever it shows it, and KWin hides those.
    xcb_delete_property(x11, xcb_window_t(window->winId()), XCB_ATOM_WM_TRANSIENT_FOR);
    xcb_flush(x11);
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
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
        const auto announced = own(
            xcb_get_property_reply(x11, xcb_get_property(x11, 0, root, blur, XCB_ATOM_ANY, 0, 0), nullptr));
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
