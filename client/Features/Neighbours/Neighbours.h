#pragma once

#include <QByteArray>
#include <QStringList>
#include <QUrl>
#include <QVariantMap>
#include <QWidget>

#include <functional>
#include <memory>
#include <optional>

// What the shell asks of modules that don't belong to it. A module takes its
// place at start-up (Neighbours::all().player = ...); as long as nobody does,
// the answers below hold: nothing is there, and who asked for it is told.
// Everything on the main thread.

// The player's views. Each is made anew and belongs to the caller. A function
// that isn't there hides the controls that would call it.
struct PlayerPanels {
    std::function<QWidget*()> makeImmersivePlayer; // fills the window below the play bar
    std::function<QWidget*()> makePlayList;
    std::function<QWidget*()> makeMiniPlayer;
    std::function<QWidget*()> makeFullScreenPlayer; // without it the main window fills the screen
    std::function<void()> toggleDesktopLyrics;
};

// Pages and their resources that are kept on this machine.
class PackageNeighbour {
public:
    virtual ~PackageNeighbour() = default;
    virtual void setUp(const QString& /*appKey*/) {}
    virtual bool isResourceInstalled(const QUrl&) const { return false; }
    virtual std::optional<QByteArray> resourceContentForURL(const QUrl&) const { return {}; }
};

// The list of pages at the window's side.
class SidebarNeighbour {
public:
    virtual ~SidebarNeighbour() = default;
    virtual int canSelectMenu(const QUrl&) const { return -1; } // the page's row, -1: it has none
    virtual void selectMenu(int, bool /*logHistory*/) {}        // -1: no row
    // The user's own song lists, to add songs to: maps with title, image and value, the identifier.
    virtual QVariantList myListGroupMenu() const { return {}; }
};

class MainWindowNeighbour {
public:
    virtual ~MainWindowNeighbour() = default;
    virtual void showMainWindow() {} // to the front, out of the mini mode
    virtual void enterOrExitMiniMode() {}
    virtual void showOrHiddenPlayList() {}
    virtual void showOrHiddenImmersivePlayer() {}
    virtual void checkForUpdate() {} // and says what came of it
};

struct Neighbours {
    static Neighbours& all();

    PlayerPanels playerPanels;
    std::shared_ptr<PackageNeighbour> packages = std::make_shared<PackageNeighbour>();
    std::shared_ptr<SidebarNeighbour> sidebar = std::make_shared<SidebarNeighbour>();
    std::shared_ptr<MainWindowNeighbour> mainWindow = std::make_shared<MainWindowNeighbour>();
};
