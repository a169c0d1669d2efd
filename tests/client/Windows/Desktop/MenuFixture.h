/*
 * Sets up the menu items and their hot key manager on emptied settings, and notes in ran which
 * item was triggered and from where. Tests change keys through manager, then look at the items or
 * at the store.
 */
#pragma once

#include "Desktop/HotKeys/LQKeyEquivalentManager.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Storage/LQStorage.h"

#include <QWidget>

// The main menu's eight items whose keys are the user's choice, and one other,
// with nothing chosen yet.
struct MenuFixture {
    MenuFixture() {
        // Goes before the manager is made, or keys saved by an earlier test could be found.
        LQStorage::removeStorageForName("settings");
        LQGlobalConfiguration::setEnableGlobalHotKey(false);
        const struct {
            QString identifier, title;
        } rows[] = {{"player.play", "播放/暂停"},       {"player.prev", "上一首"},
                    {"player.next", "下一首"},          {"player.volume-up", "增大音量"},
                    {"player.volume-down", "减小音量"}, {"player.like", "喜欢歌曲"},
                    {"player.lyrics", "桌面歌词"},      {"window.minimode", "迷你模式"}};
        // The lambdas outlive rows and so hold copies. The numbers run from 1 to 8, and the last
        // flag, set for the two volume items, lets a held key repeat.
        for (const auto& [identifier, title] : rows)
            add({[title = title] { return title; },
                 [this, identifier = identifier](auto& source) { ran << identifier + '@' + source; },
                 {},
                 identifier,
                 int(items.size()) + 1,
                 {},
                 identifier.contains("volume")});
        add({[] { return QString("搜索"); }, [this](auto&) { ran << "search"; }, QKeySequence("Ctrl+F")});
        manager = std::make_unique<LQKeyEquivalentManager>(items);
    }

    MenuItem& item(const QString& identifier) const {
        for (MenuItem* const item : items)
            if (item->row().identifier == identifier)
                return *item;
        // A wrong identifier ends the test with its name instead of a null reference.
        throw std::out_of_range(identifier.toStdString());
    }
    static QVariant stored(const QString& key) {
        return LQStorage::storageForName("settings").objectForKey(key);
    }

    // Declared first and so destroyed last, after the manager; the items are made with pointers to
    // it.
    QWidget window;
    QStringList ran; // identifier@source
    QList<MenuItem*> items;
    std::unique_ptr<LQKeyEquivalentManager> manager;

private:
    void add(MenuRow row) { items << new MenuItem(std::move(row), &window, &window); }
};
