#pragma once

#include <QBasicTimer>
#include <QWidget>

class BlurredCover;
class LQFullScreenModePlayerView;
class LQWindowControlView;

// Fills the screen with the playing song while the main window is in full screen.
class LQFullScreenModeVC : public QWidget {
    Q_OBJECT
public:
    explicit LQFullScreenModeVC(QWidget* parent = nullptr);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    BlurredCover* backgroundImage_;
    LQFullScreenModePlayerView* playerView_;
    LQWindowControlView* windowControlView_; // while the pointer moves
    QBasicTimer rest_;
};
