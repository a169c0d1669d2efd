#pragma once

#include "Desktop/QuitWindow.h"
#include "Main/Window/LQMainWindow.h"
#include "MainMenu.h"
#include "MiniMode.h"
#include "RemoteCommands.h"
#include "SettingsPage/UpdateChecker.h"

#include <QTimer>

class LQMainContainerVC;
class LQMenuVC;
class LQMenuViewModel;
class LQNavigationVC;

// The running application: brings its modules up, owns its windows, and answers
// what the desktop, menus and other modules ask of it as a whole.
class AppDelegate : public QObject {
    Q_OBJECT
public:
    // One step of the start; LaunchSequence.cpp has them in their order.
    struct LaunchStep {
        const char* purpose;
        void (*run)(AppDelegate& app);
    };
    static const std::vector<LaunchStep>& launchSequence();

    AppDelegate();
    ~AppDelegate() override;
    // The one that runs; its commands come from all over the application.
    static AppDelegate& current();

    // Once, with the event loop about to run.
    void applicationDidFinishLaunching();

    void showMainWindow(); // leaves the mini mode
    void showCurrentWindow() { miniMode_.showCurrentWindow(); }
    void enterOrExitMiniMode();
    LQMainContainerVC& container() { return *container_; } // after setupMainViewController()
    // What the desktop hands over: absolute paths, "file:" addresses and the
    // product's links. One folder, or files; folders among several are left out.
    void open(const QStringList& addresses);
    void performDockAction(const QString& name); // of the desktop file
    void checkForUpdate(bool background) { updates_.checkForUpdateInBackground(background); }

    LQMainWindow& window() { return window_; }
    platform::MediaRemote& remote() { return remoteCommands_.remote(); }
    // Makes the main window's content.
    void setupMainViewController();
    // The page engine takes longer to load than all the rest: this runs once the
    // window can be seen, or at once when it could be already.
    void afterFirstPaint(std::function<void()> task);

private:
    void connectSidebar(LQMenuVC& menu);
    void connectNavigationBar(LQNavigationVC& bar);
    QWidget* makeMiniPlayer();
    std::vector<MenuRow> menuRows();
    QWidget& settingsPage();
    void showPages(); // in place of the players that hide them
    void showSettings(const QString& control);
    void quitUnlessNeeded();

    LQMainWindow window_;
    QuitWindow quitWindow_;
    MiniMode miniMode_;
    RemoteCommands remoteCommands_;
    UpdateChecker updates_;
    LQMenuViewModel* sidebar_ = nullptr;
    LQMainContainerVC* container_ = nullptr;
    MainMenu* mainMenu_ = nullptr;
    QPointer<QWidget> settingsPage_; // the pages' container owns it
    std::vector<std::function<void()>> afterFirstPaint_;
    bool painted_ = false;
    QTimer silence_; // runs from a song's end until something happens to the next one, and while downloads do
};
