#pragma once

#include <QWindow>

// "Quit" in GNOME's dash does no more than to close all windows of an application. Who closes those
// that are seen wants the music to go on; this one never is, and tells the two apart.
class QuitWindow : public QWindow {
public:
    QuitWindow();

    // Once another window is there: the first one gets the keyboard.
    void appear();

protected:
    void closeEvent(QCloseEvent* event) override;
};
