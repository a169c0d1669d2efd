#pragma once

#include "LQHotKey.h"

#include <QObject>
#include <QPointer>

#include <functional>
#include <memory>

class QShortcut;

namespace platform {
class GlobalHotKey;
}

// One row of the main menu and the keys that do the same as choosing it.
struct MenuRow {
    std::function<QString()> title; // as it is now; null separates groups of rows
    std::function<void(const QString& source)> run;
    QKeySequence keys = {}; // of a row without an identifier
    // Rows that the user may give other keys: by what these are stored, the place
    // in the settings, and a title that doesn't change with the player.
    QString identifier = {};
    int tag = 0;
    QString titleAlias = {};
    bool repeats = false; // while its keys are held
};

class MenuItem : public QObject {
    Q_OBJECT
public:
    // Its keys work in every window of the application while `window` is visible.
    MenuItem(MenuRow row, QWidget* window, QObject* parent);
    ~MenuItem() override;
    void setWindow(QWidget* window); // another one is visible now

    const MenuRow& row() const { return row_; }
    QString titleForSettings() const { return row_.titleAlias.isEmpty() ? row_.title() : row_.titleAlias; }
    QKeySequence keys() const;

    LQHotKey hotKey() const { return hotKey_; }
    void setHotKey(const LQHotKey& key);

    // Works whichever application has the keyboard, while that is enabled and the
    // desktop grants it. A key without a modifier is never asked for.
    LQHotKey globalHotKey() const { return globalHotKey_; }
    void setGlobalHotKey(const LQHotKey& key);
    bool isGlobalEnabled() const { return globalEnabled_; }
    void setGlobalEnabled(bool enabled);

private:
    void grabGlobalKey();

    const MenuRow row_;
    const QPointer<QShortcut> shortcut_;
    LQHotKey hotKey_;
    LQHotKey globalHotKey_;
    bool globalEnabled_ = false;
    std::unique_ptr<platform::GlobalHotKey> grab_;
};
