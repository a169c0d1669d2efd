#pragma once

#include "Widgets/Base/LQView.h"

#include <QPointer>

class LQIconButton;
class TrayLogoView;

// The menu-bar item: the logo, which fills up as the song goes on, then the line
// that is being sung, then four small buttons. A strip of its own at the top right
// of the screen that never takes the keyboard. Follows the player by itself.
class MenuBarStrip : public LQView {
    Q_OBJECT
public:
    struct Parts {
        bool lyric, controls;
    };
    static constexpr int stripHeight = 22;
    // 0: there is nothing to show.
    static int length(Parts parts);

    explicit MenuBarStrip(Parts parts);

    // Shows it, but for while the main window has the keyboard and reaches up to here:
    // there it would look like a second title.
    void appear();
    const TrayLogoView& logo() const { return *logo_; }
    void viewDidChangeStyle() override;

signals:
    void mainWindowWanted(); // a click on the logo, or two on the lyric
    void logoChanged();      // visibly, not with each wave

private:
    void addControls(int left);
    void placeOnScreen();
    void activeWindowChanged(QWindow* active);
    void giveWay();
    void showSong();

    TrayLogoView* const logo_;
    QPointer<QWindow> mainWindow_; // while it or one of its dialogs has the keyboard
};
