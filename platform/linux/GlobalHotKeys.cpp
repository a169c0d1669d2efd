/*
 * Claims key combinations for the whole desktop through X11 key grabs and calls back when the key
 * is let go. grabOnDisplay uses one shared Keyboard with its own xcb connection; the GrabbedKey it
 * returns keeps that Keyboard alive and gives the combination back when destroyed. Events come in
 * through a socket notifier: a press marks a grab as held, the release of the same key runs its
 * callback, and a layout change moves the grabs to new key codes. With WAYLAND_DISPLAY set,
 * askForGlobalHotKey gets the request, and the display grab is handed to it as a function.
 */
#include "ShortcutsPortal.h"
#include "XcbReply.h"

#include <QGuiApplication>
#include <QSocketNotifier>

#include <algorithm>
#include <vector>
#include <xcb/xcb.h>

#define explicit isExplicit // a field's name, in a header for C
#include <xcb/xkb.h>
#undef explicit

using namespace Qt::StringLiterals;

namespace platform {

namespace {

using KeySymbol = xcb_keysym_t;

constexpr KeySymbol numLock = 0xff7f, scrollLock = 0xff14;

// 0: not a key that combinations are made with.
KeySymbol symbolOf(Qt::Key key) {
    static const QHash<Qt::Key, KeySymbol> others{
        {Qt::Key_Backspace, 0xff08}, {Qt::Key_Return, 0xff0d}, {Qt::Key_Left, 0xff51},
        {Qt::Key_Up, 0xff52},        {Qt::Key_Right, 0xff53},  {Qt::Key_Down, 0xff54},
    };
    // Letters are looked up by their symbol without Shift, which is lower case: Qt::Key_C, 0x43,
    // becomes 'c', 0x63. This has to come before the ASCII range below, which includes the
    // capitals.
    if (key >= Qt::Key_A && key <= Qt::Key_Z)
        return KeySymbol(key - Qt::Key_A + 'a');
    // Qt and X11 both number these keys by their ASCII value.
    if (key >= Qt::Key_Space && key <= Qt::Key_AsciiTilde)
        return KeySymbol(key);
    return others.value(key);
}

// A connection of its own: the toolkit's would lose its own view of repeated keys.
class Keyboard : public QObject {
public:
    struct Grab {
        KeySymbol symbol;
        xcb_keycode_t code; // 0: the present layout has no such key
        uint16_t modifiers;
        std::function<void()> released;
    };

    // Kept by the grabs. Null when there's no such display.
    static std::shared_ptr<Keyboard> shared() {
        // Weak, so that the connection closes with the last grab and a later call opens a new one.
        static std::weak_ptr<Keyboard> last;
        auto keyboard = last.lock();
        if (!keyboard) {
            keyboard = std::make_shared<Keyboard>();
            last = keyboard;
        }
        // A Keyboard that failed to connect is dropped on return, so the next call tries again.
        return keyboard->isThere_ ? keyboard : nullptr;
    }

    Keyboard() : x11_(xcb_connect(nullptr, nullptr)) {
        // xcb_connect gives an object even when it fails, and that too must go to xcb_disconnect,
        // as the destructor does. The notifier stays null then.
        if (xcb_connection_has_error(x11_))
            return;
        isThere_ = true;
        root_ = xcb_setup_roots_iterator(xcb_get_setup(x11_)).data->root;
        readMapping();
        // A held key otherwise looks like one that is pressed and let go many times.
        own(xcb_xkb_use_extension_reply(
            x11_, xcb_xkb_use_extension(x11_, XCB_XKB_MAJOR_VERSION, XCB_XKB_MINOR_VERSION), nullptr));
        constexpr auto repeats = XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;
        own(xcb_xkb_per_client_flags_reply(
            x11_, xcb_xkb_per_client_flags(x11_, XCB_XKB_ID_USE_CORE_KBD, repeats, repeats, 0, 0, 0),
            nullptr));
        // Who uses this extension hears of another layout only through it.
        constexpr uint16_t symbols = XCB_XKB_MAP_PART_KEY_SYMS | XCB_XKB_MAP_PART_MODIFIER_MAP;
        xcb_xkb_select_events(x11_, XCB_XKB_ID_USE_CORE_KBD,
                              XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY, 0,
                              XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY, symbols, symbols, nullptr);
        // The extension's events share this one type, so takeEvents treats each selected one as a
        // change of layout. Without the extension the -1 stays and matches no event.
        if (const auto* const extension = xcb_get_extension_data(x11_, &xcb_xkb_id); extension->present)
            keyboardChanged_ = extension->first_event;
        // Nothing waits for a reply to the selection above, so it has to be pushed out here.
        xcb_flush(x11_);
        notifier_ = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(x11_), QSocketNotifier::Read);
        connect(notifier_.get(), &QSocketNotifier::activated, this, &Keyboard::takeEvents);
    }

    ~Keyboard() override {
        // The notifier watches the connection's descriptor and must be gone before that is closed.
        notifier_.reset();
        xcb_disconnect(x11_);
    }

    Grab* grab(QKeyCombination keys, std::function<void()> released) {
        const KeySymbol symbol = symbolOf(keys.key());
        const xcb_keycode_t code = codeOf(symbol);
        uint16_t modifiers = 0;
        for (const auto& [modifier, mask] : {std::pair(Qt::ShiftModifier, XCB_MOD_MASK_SHIFT),
                                             {Qt::ControlModifier, XCB_MOD_MASK_CONTROL},
                                             {Qt::AltModifier, XCB_MOD_MASK_1},
                                             {Qt::MetaModifier, XCB_MOD_MASK_4}})
            if (keys.keyboardModifiers() & modifier)
                modifiers |= uint16_t(mask);
        // Asked before the new entry is in grabs_, as take would otherwise find the entry itself
        // and refuse it as a duplicate.
        if (!take(code, modifiers))
            return nullptr;
        // Allocated one by one so that addresses stay valid when the vector grows: GrabbedKey and
        // held_ point to them.
        grabs_.push_back(std::make_unique<Grab>(symbol, code, modifiers, std::move(released)));
        return grabs_.back().get();
    }

    void release(const Grab* grab) {
        letGo(grab->code, grab->modifiers);
        // The release event may still come; without this it would reach a deleted grab.
        if (held_ == grab)
            held_ = nullptr;
        std::erase_if(grabs_, [&](const auto& one) { return one.get() == grab; });
    }

private:
    bool take(xcb_keycode_t code, uint16_t modifiers) {
        // Code 0 would stand for every key.
        if (code == 0)
            return false;
        // The display lets one client have a combination twice, and takes both away at once.
        const auto isSame = [&](const auto& grab) {
            return grab->code == code && grab->modifiers == modifiers;
        };
        if (std::ranges::any_of(grabs_, isSame))
            return false;
        // X11 compares modifiers exactly, so a combination needs one grab for each state of the
        // locks. With Caps Lock at 0x02 and Num Lock at 0x10, Ctrl+C (0x04) is grabbed as 0x04,
        // 0x06, 0x14 and 0x16.
        std::vector<xcb_void_cookie_t> requests;
        for (const uint16_t locks : lockStates_)
            requests.push_back(xcb_grab_key_checked(x11_, 0, root_, modifiers | locks, code,
                                                    XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC));
        bool refused = false;
        // The requests all went out above, so waiting here costs about one round trip. The |=
        // doesn't stop at the first error, so each answer is fetched and freed.
        for (const auto request : requests)
            refused |= own(xcb_request_check(x11_, request)) != nullptr;
        // Some of the lock states may have been granted; a combination is held completely or not
        // at all.
        if (refused)
            letGo(code, modifiers);
        return !refused;
    }

    // The keys stay with their letters when the layout changes.
    void followMapping() {
        // Must run before readMapping, because letGo needs the lock states that the grabs were
        // made with. The zeroed codes also keep take from seeing old codes as duplicates.
        for (const auto& grab : grabs_)
            letGo(std::exchange(grab->code, 0), grab->modifiers);
        readMapping();
        // A grab whose key is missing or refused keeps code 0 and stays in the list, so the next
        // layout gets another try.
        for (const auto& grab : grabs_)
            if (const xcb_keycode_t code = codeOf(grab->symbol); take(code, grab->modifiers))
                grab->code = code;
    }

    void readMapping() {
        const xcb_setup_t* const setup = xcb_get_setup(x11_);
        firstCode_ = setup->min_keycode;
        const auto mapping = own(xcb_get_keyboard_mapping_reply(
            x11_, xcb_get_keyboard_mapping(x11_, firstCode_, uint8_t(setup->max_keycode - firstCode_ + 1)),
            nullptr));
        // If the request fails, the previous symbols remain in use.
        if (mapping) {
            const KeySymbol* const symbols = xcb_get_keyboard_mapping_keysyms(mapping.get());
            symbols_.assign(symbols, symbols + xcb_get_keyboard_mapping_keysyms_length(mapping.get()));
            symbolsPerCode_ = mapping->keysyms_per_keycode;
        }
        lockStates_.clear();
        uint16_t locks[] = {XCB_MOD_MASK_LOCK, 0, 0};
        const auto modifiers =
            own(xcb_get_modifier_mapping_reply(x11_, xcb_get_modifier_mapping(x11_), nullptr));
        if (modifiers) {
            const xcb_keycode_t* const codes = xcb_get_modifier_mapping_keycodes(modifiers.get());
            // The table has eight rows, from Shift to Mod5, and the row is the modifier's bit.
            // With 4 codes in a row, Num Lock at i = 17 is in row 4, so its mask is 1 << 4 = 0x10.
            // codeOf reads symbols_, which is why that is filled first.
            for (int i = 0; i < 8 * modifiers->keycodes_per_modifier; ++i)
                for (const auto& [symbol, lock] : {std::pair(numLock, &locks[1]), {scrollLock, &locks[2]}})
                    if (codes[i] != 0 && codes[i] == codeOf(symbol))
                        *lock = uint16_t(1 << (i / modifiers->keycodes_per_modifier));
        }
        // Each bit of i switches one lock on. A lock without a key has mask 0 and yields
        // duplicates: masks 0x02, 0x10 and 0 leave 0, 0x02, 0x10 and 0x12.
        for (int i = 0; i < 8; ++i)
            lockStates_.push_back(
                uint16_t((i & 1 ? locks[0] : 0) | (i & 2 ? locks[1] : 0) | (i & 4 ? locks[2] : 0)));
        // unique removes equal neighbours only, so the sorting has to come first.
        std::ranges::sort(lockStates_);
        const auto rest = std::ranges::unique(lockStates_);
        lockStates_.erase(rest.begin(), rest.end());
    }

    // What a key gives without Shift in the first layout goes before all else. 0: no key.
    xcb_keycode_t codeOf(KeySymbol symbol) const {
        if (symbol == 0)
            return 0;
        // Goes through all keys in one column before trying the next. With 7 symbols per code and
        // first code 8, index 210 belongs to code 8 + 210 / 7 = 38. An empty mapping has no
        // columns, so nothing is divided by zero.
        for (size_t column = 0; column < symbolsPerCode_; ++column)
            for (size_t i = column; i < symbols_.size(); i += symbolsPerCode_)
                if (symbols_[i] == symbol)
                    return xcb_keycode_t(firstCode_ + i / symbolsPerCode_);
        return 0;
    }

    void letGo(xcb_keycode_t code, uint16_t modifiers) {
        // Code 0 would release the grabs on all keys; a grab that lost its key has it.
        if (code == 0)
            return;
        for (const uint16_t locks : lockStates_)
            xcb_ungrab_key(x11_, code, root_, modifiers | locks);
        // Others may have them from here on: the display has to have done it.
        own(xcb_get_input_focus_reply(x11_, xcb_get_input_focus(x11_), nullptr));
    }

    void takeEvents() {
        // Holds the Keyboard until the loop is over, even if a callback destroys the last
        // GrabbedKey.
        const auto alive = shared(); // a hot key may end itself
        while (const auto event = own(xcb_poll_for_event(x11_))) {
            const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(*event);
            // The top bit only tells that another client sent the event.
            const int type = event->response_type & 0x7f;
            if (type == XCB_KEY_PRESS) {
                // The state also carries locks and mouse buttons, which must not spoil the
                // comparison.
                constexpr uint16_t used =
                    XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;
                const auto grab = std::ranges::find_if(grabs_, [&](const auto& one) {
                    return one->code == key.detail && one->modifiers == (key.state & used);
                });
                if (grab != grabs_.end())
                    held_ = grab->get();
            } else if (type == XCB_KEY_RELEASE && held_ && held_->code == key.detail) {
                // Copied out before the call, since the callback may destroy the grab that holds
                // it. Only the code was compared, so it doesn't matter if Ctrl was let go before
                // the key.
                const auto released = std::exchange(held_, nullptr)->released;
                released();
            } else if (type == keyboardChanged_) {
                followMapping();
            }
        }
        // A broken connection leaves its descriptor readable, which would wake the notifier
        // without end.
        if (xcb_connection_has_error(x11_))
            notifier_->setEnabled(false);
    }

    xcb_connection_t* const x11_;
    bool isThere_ = false;
    xcb_window_t root_ = 0;
    int keyboardChanged_ = -1; // the event's type
    xcb_keycode_t firstCode_ = 8;
    std::vector<KeySymbol> symbols_;
    size_t symbolsPerCode_ = 0;
    std::vector<uint16_t> lockStates_; // of Caps Lock and its like: none may matter
    std::vector<std::unique_ptr<Grab>> grabs_;
    // The grab whose key is down at present; owned by grabs_.
    const Grab* held_ = nullptr;
    std::unique_ptr<QSocketNotifier> notifier_;
};

class GrabbedKey : public GlobalHotKey {
public:
    GrabbedKey(std::shared_ptr<Keyboard> keyboard, const Keyboard::Grab* grab)
        : keyboard_(std::move(keyboard)), grab_(grab) {}
    // Runs before keyboard_ is dropped, so the connection is still open for the release.
    ~GrabbedKey() override { keyboard_->release(grab_); }

private:
    const std::shared_ptr<Keyboard> keyboard_;
    const Keyboard::Grab* const grab_;
};

std::unique_ptr<GlobalHotKey> grabOnDisplay(QKeyCombination keys, std::function<void()> released) {
    if (QGuiApplication::platformName() != "xcb"_L1)
        return nullptr;
    auto keyboard = Keyboard::shared();
    const auto* const grab = keyboard ? keyboard->grab(keys, std::move(released)) : nullptr;
    // Null stands for no display, a key without a code, a duplicate and a refusal alike.
    return grab ? std::make_unique<GrabbedKey>(std::move(keyboard), grab) : nullptr;
}

} // namespace

std::unique_ptr<GlobalHotKey> grabGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                               std::function<void()> released) {
    if (!qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return grabOnDisplay(keys, std::move(released));
    // X11 windows on a Wayland desktop get no keys of its own windows.
    return askForGlobalHotKey(keys, purpose, released, [=] { return grabOnDisplay(keys, released); });
}

} // namespace platform
