#pragma once

#include "MenuItem.h"

#include <QList>

// Which keys the main menu's items have: the user's, else the usual ones. The
// items have to outlive it.
class LQKeyEquivalentManager : public QObject {
    Q_OBJECT
public:
    // Gives the items their keys.
    explicit LQKeyEquivalentManager(QList<MenuItem*> items, QObject* parent = nullptr);

    // Those that the user may give other keys, in the settings' order.
    const QList<MenuItem*>& setableMenuItems() const { return setableMenuItems_; }

    void loadHotKeys();
    LQHotKey hotKeyForIdentifier(const QString& identifier, bool global) const;
    void saveHotKey(const LQHotKey& key, bool global, const QString& identifier);
    // Also turns global hot keys off.
    void resetDefaultKeyEquivalents();

    // The item with these keys, whether they can be changed or not; null: they are free.
    MenuItem* registeredMenuItemWithHotKey(const LQHotKey& key) const;

private:
    const QList<MenuItem*> allMenuItems_;
    QList<MenuItem*> setableMenuItems_;
};
