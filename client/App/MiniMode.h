#pragma once

#include <QWidget>

#include <functional>

class LQMainWindow;
class LQWindow;

// The application shows one of two windows: the main one, or a small player
// that stays in front of everything.
class MiniMode : public QObject {
    Q_OBJECT
public:
    MiniMode(LQMainWindow& mainWindow, std::function<QWidget*()> makeMiniPlayer); // its content
    ~MiniMode() override;

    bool isOn() const { return on_; }
    bool isVisible() const; // it can be closed and still be on
    // Refuses while there is no song.
    void enterOrExit(bool hasSong);
    QWidget& currentWindow() const; // the mini player's, or the main one
    void showCurrentWindow();       // brings it to the front

private:
    LQMainWindow& mainWindow_;
    const std::function<QWidget*()> makeMiniPlayer_;
    std::unique_ptr<LQWindow> miniWindow_;
    bool on_ = false;
};
