#include "XcbConnection.h"

#include "XcbReply.h"

#include <QGuiApplication>

#include <cstring>

namespace platform {

xcb_connection_t* x11Connection() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t x11Atom(const char* name) {
    xcb_connection_t* const x11 = x11Connection();
    const auto reply =
        own(xcb_intern_atom_reply(x11, xcb_intern_atom(x11, 0, uint16_t(std::strlen(name)), name), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

bool isX11SelectionOwned(const char* name) {
    xcb_connection_t* const x11 = x11Connection();
    const auto owner =
        own(xcb_get_selection_owner_reply(x11, xcb_get_selection_owner(x11, x11Atom(name)), nullptr));
    return owner && owner->owner != XCB_NONE;
}

} // namespace platform
