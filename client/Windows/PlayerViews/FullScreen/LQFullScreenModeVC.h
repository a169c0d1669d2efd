#pragma once

#include <QWidget>

class BlurredCover;
class LQFullScreenModePlayerView;

// Fills the screen with the playing song while the main window is in full screen.
class LQFullScreenModeVC : public QWidget {
    Q_OBJECT
public:
    explicit LQFullScreenModeVC(QWidget* parent = nullptr);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    BlurredCover* backgroundImage_;
    LQFullScreenModePlayerView* playerView_;
};
