#pragma once

#include <QWindow>
#include <xcb/xcb.h>

// As a window manager does it to a minimised window, and to those of another workspace.
inline void setOnScreen(const QWindow& window, bool isOnScreen) {
    xcb_connection_t* const x11 = xcb_connect(nullptr, nullptr);
    const auto id = xcb_window_t(window.winId());
    isOnScreen ? xcb_map_window(x11, id) : xcb_unmap_window(x11, id);
    free(xcb_get_input_focus_reply(x11, xcb_get_input_focus(x11), nullptr)); // it has been done
    xcb_disconnect(x11);
}
