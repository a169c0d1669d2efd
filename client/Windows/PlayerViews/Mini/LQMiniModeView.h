#pragma once

#include "Widgets/Base/LQView.h"

class LQLabel;
class LQProgressBar;
class LQSight;
class SongCover;

// The small player that takes the main window's place. Under the pointer its
// texts make room for the controls.
class LQMiniModeView : public LQView {
    Q_OBJECT
public:
    explicit LQMiniModeView(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {320, 60}; }
    bool mouseDownCanMoveWindow() const override { return true; }
    void viewDidChangeStyle() override;

signals:
    void closeRequested();
    void mainWindowRequested();

protected:
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void playItemChanged();
    void updateProgress();
    void switchSongNameOrControl(bool controls);

    SongCover* songCoverImageView_;
    LQLabel* songNameLabel_;
    LQLabel* artistNameLabel_;
    QList<QWidget*> controls_;
    LQProgressBar* progressBar_;
    LQSight* sight_;
};
