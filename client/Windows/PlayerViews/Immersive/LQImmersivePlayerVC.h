#pragma once

#include "Statistics/LQTrackedPage.h"
#include "Widgets/Base/LQView.h"

class BlurredCover;
class CoverOnDisk;
class LQImmersiveLyricVC;
class LQLabel;
class LQLinkLabel;
class LQToolbarButton;

// The playing song, large, with its lyric. Slides over the main window's
// content; the play bar stays in front of it. Its ground drags the window.
class LQImmersivePlayerVC : public LQView, public LQTrackedPage {
    Q_OBJECT
public:
    explicit LQImmersivePlayerVC(QWidget* parent = nullptr);

    QString trk_pageName() const override { return QStringLiteral("player"); }
    bool trk_needsManuallyTrackAppearanceForLastPage() const override { return true; }
    bool mouseDownCanMoveWindow() const override { return true; }
    void viewDidChangeStyle() override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void playItemChanged();

    BlurredCover* backgroundImage_;
    CoverOnDisk* cover_;
    LQToolbarButton* foldBtn_;
    LQLabel* songNameLabel_;
    LQLabel* artistTitleLabel_;
    LQLinkLabel* artistNameLabel_;
    LQLabel* albumTitleLabel_;
    LQLinkLabel* albumNameLabel_;
    LQImmersiveLyricVC* lyricVC_;
    QWidget* windowControlView_;
};
