#pragma once

#include <QStringList>
#include <QUrl>
#include <QVariantMap>
#include <QWidget>

#include <functional>
#include <memory>

// What the shell asks of modules that don't belong to it. A module takes its
// place at start-up (Neighbours::all().player = ...); as long as nobody does,
// the answers below hold: nothing is there, and who asked for it is told.
// Everything on the main thread.

// The list of pages at the window's side.
class SidebarNeighbour {
public:
    virtual ~SidebarNeighbour() = default;
    virtual int canSelectMenu(const QUrl&) const { return -1; } // the page's row, -1: it has none
    virtual void selectMenu(int, bool /*logHistory*/) {}        // -1: no row
};

struct Neighbours {
    static Neighbours& all();

    std::shared_ptr<SidebarNeighbour> sidebar = std::make_shared<SidebarNeighbour>();
};
