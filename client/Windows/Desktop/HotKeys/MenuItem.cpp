/*
 * Runs a menu row from a shortcut within the application and, when enabled, from a key grabbed
 * across the desktop; the row is told "key" or "globalkey" accordingly. The global key and its
 * switch can be set in either order, as both setters lead to grabGlobalKey().
 */
#include "MenuItem.h"

#include "Base/Core/LQLogFactory.h"
#include "PressingKeys.h"
#include "platform/GlobalHotKeys.h"

#include <QShortcut>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

QShortcut* makeShortcut(const MenuRow& row, QWidget* window) {
    auto* const shortcut = new QShortcut(row.keys, window);
    shortcut->setContext(Qt::ApplicationShortcut);
    shortcut->setAutoRepeat(row.repeats);
    return shortcut;
}

} // namespace

MenuItem::MenuItem(MenuRow row, QWidget* window, QObject* parent)
    : QObject(parent), row_(std::move(row)), shortcut_(makeShortcut(row_, window)) {
    connect(shortcut_, &QShortcut::activated, this, [this, &keys = PressingKeys::instance()] {
        if (row_.repeats || !keys.isHeld())
            row_.run(u"key"_s);
    });
}

MenuItem::~MenuItem() {
    // The window is the shortcut's parent, not this item, so it would otherwise stay behind in the
    // window.
    delete shortcut_;
}

void MenuItem::setWindow(QWidget* window) {
    if (shortcut_)
        shortcut_->setParent(window);
}

QKeySequence MenuItem::keys() const {
    return shortcut_ ? shortcut_->key() : QKeySequence();
}

void MenuItem::setHotKey(const LQHotKey& key) {
    hotKey_ = key;
    if (shortcut_)
        shortcut_->setKey(key.keySequence());
}

void MenuItem::setGlobalHotKey(const LQHotKey& key) {
    // The old grab goes first; assigning over it would make the new one while the old still
    // exists.
    grab_.reset();
    globalHotKey_ = key;
    if (globalEnabled_)
        grabGlobalKey();
}

void MenuItem::setGlobalEnabled(bool enabled) {
    globalEnabled_ = enabled;
    if (!enabled)
        grab_.reset();
    else if (!grab_)
        grabGlobalKey();
}

void MenuItem::grabGlobalKey() {
    const QKeySequence keys = globalHotKey_.keySequence();
    // A bare key such as the space bar would be taken from all other applications. grab_ then
    // stays empty.
    if (keys.isEmpty() || globalHotKey_.modifiers == 0)
        return;
    LQLog(u"Default"_s, "!!!! add global: "_L1 + globalHotKey_.displayText());
    grab_ = platform::grabGlobalHotKey(keys[0], titleForSettings(), [this] { row_.run(u"globalkey"_s); });
}
