#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QWidget>

#include <array>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <xcb/xcb.h>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

template <class Reply>
std::unique_ptr<Reply, decltype(&std::free)> own(Reply* reply) {
    return {reply, &std::free};
}

xcb_connection_t* connection() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t atom(xcb_connection_t* x11, const char* name) {
    const auto reply =
        own(xcb_intern_atom_reply(x11, xcb_intern_atom(x11, 0, uint16_t(std::strlen(name)), name), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

} // namespace

bool canSeeThroughWindows() {
    xcb_connection_t* const x11 = connection();
    if (!x11)
        return QGuiApplication::platformName().startsWith("wayland"_L1);
    // The compositing manager of a screen owns this selection.
    const auto owner = own(xcb_get_selection_owner_reply(
        x11, xcb_get_selection_owner(x11, atom(x11, "_NET_WM_CM_S0")), nullptr));
    return owner && owner->owner != XCB_NONE;
}

bool blurBehindWindow(const QWidget* window, const QMargins& margins) {
    xcb_connection_t* const x11 = connection();
    if (!x11 || !canSeeThroughWindows())
        return false;
    const xcb_atom_t blur = atom(x11, "_KDE_NET_WM_BLUR_BEHIND_REGION");
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root;
    // Compositors that know the property announce it on the root window.
    const auto announced =
        own(xcb_get_property_reply(x11, xcb_get_property(x11, 0, root, blur, XCB_ATOM_ANY, 0, 0), nullptr));
    if (!announced || announced->type == XCB_ATOM_NONE)
        return false;
    const double scale = window->devicePixelRatioF();
    const QRect area = window->rect().marginsRemoved(margins);
    const std::array<uint32_t, 4> region{uint32_t(area.x() * scale), uint32_t(area.y() * scale),
                                         uint32_t(area.width() * scale), uint32_t(area.height() * scale)};
    xcb_change_property(x11, XCB_PROP_MODE_REPLACE, xcb_window_t(window->winId()), blur, XCB_ATOM_CARDINAL,
                        32, region.size(), region.data());
    return true;
}

} // namespace platform
