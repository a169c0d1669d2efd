#pragma once

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <xcb/xcb.h>

namespace test {

// The desktop's settings on X11, of which this has only the text's size. Programs
// ask who keeps them when they start: it has to be there before the application.
class TextSize {
public:
    TextSize() {
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11_)).data->root;
        xcb_create_window(x11_, 0, keeper_, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
        set(100);
        xcb_set_selection_owner(x11_, keeper_, atom("_XSETTINGS_S0"), XCB_CURRENT_TIME);
        atom("any"); // returns when the display has done the above
    }
    ~TextSize() { xcb_disconnect(x11_); }

    void set(uint32_t percent) {
        struct {
            uint32_t order = std::endian::native == std::endian::big, serial, count = 1;
            uint16_t type = 0, nameLength = 7; // a number
            char name[8] = "Xft/DPI";
            uint32_t changed, value;
        } settings;
        settings.serial = settings.changed = ++serial_;
        settings.value = 1024 * 96 * percent / 100;
        const xcb_atom_t property = atom("_XSETTINGS_SETTINGS");
        xcb_change_property(x11_, XCB_PROP_MODE_REPLACE, keeper_, property, property, 8, sizeof settings,
                            &settings);
        xcb_flush(x11_);
    }

private:
    xcb_atom_t atom(const char* name) const {
        const auto question = xcb_intern_atom(x11_, 0, uint16_t(std::strlen(name)), name);
        auto* const answer = xcb_intern_atom_reply(x11_, question, nullptr);
        const xcb_atom_t result = answer->atom;
        std::free(answer);
        return result;
    }

    xcb_connection_t* const x11_ = xcb_connect(nullptr, nullptr);
    const xcb_window_t keeper_ = xcb_generate_id(x11_);
    uint32_t serial_ = 0;
};

} // namespace test
