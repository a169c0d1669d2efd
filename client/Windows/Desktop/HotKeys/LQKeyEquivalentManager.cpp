/*
 * Finds the local and the global key of each menu item that can be changed, and sets them on the
 * item. A key comes from the "settings" storage, under the item's identifier, with ".global" added
 * for the global one; otherwise it comes from the table of defaults. saveHotKey() writes to the
 * storage alone, so loadHotKeys() has to follow before the items use the new key.
 */
#include "LQKeyEquivalentManager.h"

#include "Settings/LQGlobalConfiguration.h"
#include "Storage/LQStorage.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const struct DefaultKey {
    QString identifier;
    char16_t character;
    // Ctrl here, Super and Ctrl everywhere; or no modifier at all, and so nowhere else.
    bool hasModifiers;
} defaultKeys[] = {
    {u"player.play"_s, u' ', false},
    {u"player.prev"_s, LQHotKey::Left, true},
    {u"player.next"_s, LQHotKey::Right, true},
    {u"player.volume-up"_s, LQHotKey::Up, true},
    {u"player.volume-down"_s, LQHotKey::Down, true},
    {u"player.like"_s, u'l', true},
    {u"player.lyrics"_s, u'r', true},
    {u"window.minimode"_s, u's', true},
};

LQStorage storage() {
    return LQStorage::storageForName(u"settings"_s);
}

QString storageKey(const QString& identifier, bool global) {
    return global ? identifier + ".global"_L1 : identifier;
}

} // namespace

LQKeyEquivalentManager::LQKeyEquivalentManager(QList<MenuItem*> items, QObject* parent)
    : QObject(parent), allMenuItems_(std::move(items)) {
    // Items with tag 0 can't be changed: loadHotKeys() passes them by and they keep the keys they
    // were made with.
    std::ranges::copy_if(allMenuItems_, std::back_inserter(setableMenuItems_),
                         [](const MenuItem* item) { return item->row().tag != 0; });
    // The tag gives the order; items with equal tags stay in the menu's order.
    std::ranges::stable_sort(setableMenuItems_, {}, [](const MenuItem* item) { return item->row().tag; });
    loadHotKeys();
}

void LQKeyEquivalentManager::loadHotKeys() {
    const bool global = LQGlobalConfiguration::enableGlobalHotKey();
    for (MenuItem* const item : setableMenuItems_) {
        const QString& identifier = item->row().identifier;
        item->setHotKey(hotKeyForIdentifier(identifier, false));
        item->setGlobalHotKey(hotKeyForIdentifier(identifier, true));
        // After the global key is set, so that switching on grabs the new key and not the previous
        // one.
        item->setGlobalEnabled(global);
    }
}

LQHotKey LQKeyEquivalentManager::hotKeyForIdentifier(const QString& identifier, bool global) const {
    // 0 means that nothing is stored. A stored 0x10006C is Command, 0x100000, with 'l', 0x6C.
    if (const quint64 stored = storage().objectForKey(storageKey(identifier, global)).toULongLong())
        return LQHotKey::fromUnsignedInteger(stored);
    const auto* const usual = std::ranges::find(defaultKeys, identifier, &DefaultKey::identifier);
    if (usual == std::end(defaultKeys))
        return {};
    // "player.like" gets Command and L locally, and Command, Control and L globally. "player.play"
    // is the bare space bar in both cases, and MenuItem doesn't grab a global key without
    // modifiers.
    const quint64 modifiers = global ? LQHotKey::Command | LQHotKey::Control : LQHotKey::Command;
    return {usual->character, usual->hasModifiers ? modifiers : 0};
}

void LQKeyEquivalentManager::saveHotKey(const LQHotKey& key, bool global, const QString& identifier) {
    storage().setObject(key.unsignedIntegerValue(), storageKey(identifier, global));
}

void LQKeyEquivalentManager::resetDefaultKeyEquivalents() {
    // Comes before loadHotKeys(), which passes this setting on to the items.
    LQGlobalConfiguration::setEnableGlobalHotKey(false);
    for (const DefaultKey& key : defaultKeys)
        for (const bool global : {false, true})
            storage().setObject({}, storageKey(key.identifier, global));
    loadHotKeys();
}

MenuItem* LQKeyEquivalentManager::registeredMenuItemWithHotKey(const LQHotKey& key) const {
    const QKeySequence keys = key.keySequence();
    const auto item =
        std::ranges::find_if(allMenuItems_, [&](const MenuItem* one) { return one->keys() == keys; });
    // Items without keys have an empty sequence too, so an empty one would match the first of
    // them; it gives null instead.
    return keys.isEmpty() || item == allMenuItems_.end() ? nullptr : *item;
}
