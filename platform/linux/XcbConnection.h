#pragma once

#include <xcb/xcb.h>

namespace platform {

xcb_connection_t* x11Connection(); // the toolkit's; null without X11
xcb_atom_t x11Atom(const char* name);
// Compositors, trays and their like own one each.
bool isX11SelectionOwned(const char* name);

} // namespace platform
