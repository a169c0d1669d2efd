#pragma once

#include "Widgets/Base/LQView.h"
#include "Widgets/Window/WindowDrag.h"

class LQSingleLineLyricVC;
class LQToolbarButton;

// See-through but for its text, until the pointer comes: then it has a frame and
// a close button. Dragged by its inside, resized by its edges.
class DesktopLyricWindow : public LQView {
    Q_OBJECT
public:
    DesktopLyricWindow();

    // To the front, where it was; the first time beside the main window's play bar.
    void appear(const QWidget* mainWindow);

    void viewDidChangeStyle() override;

protected:
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QRectF frameToAppearIn(const QWidget* mainWindow) const;
    void placeWithinReach(const QRectF& frame);
    void showLimits(const QSize& least, const QSize& most); // to the desktop
    void storeFrame() const;
    void applySettings();
    void setFontSize(int fontSize);
    void showFrame(bool shows);
    Qt::Edges edgesAt(const QPoint& point) const;

    const bool seeThrough_;
    LQSingleLineLyricVC* lyric_;
    LQToolbarButton* closeButton_;
    QRect given_; // by the desktop, when it came up
    WindowDrag drag_;
};
