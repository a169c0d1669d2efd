#pragma once

#include "Widgets/Base/LQView.h"

#include <QPointer>
#include <QPropertyAnimation>
#include <QTimer>

class LQMenuVC;
class LQNavigationVC;
class LQPlayerView;
class LQWindow;

// The main window's content: sidebar at the left; the page beside it, with the
// navigation bar and the play bar floating over it. The immersive player slides
// over all of it, the play list opens as a side window.
class LQMainContainerVC : public LQPrimaryBackgroundView {
    Q_OBJECT
public:
    // The parts that other modules make. The two panels are made each time they
    // open; a function that answers null says that there is nothing to show.
    struct Parts {
        LQMenuVC* menuVC;
        LQNavigationVC* navigationVC;
        QWidget* contentView;
        LQPlayerView* playerVC;
        std::function<QWidget*()> makeImmersivePlayer;
        std::function<QWidget*()> makePlayList;
    };

    explicit LQMainContainerVC(const Parts& parts, QWidget* parent = nullptr);
    ~LQMainContainerVC() override;

    bool immersivePlayerPresented() const { return presented_; }
    // Ignored while the panel still slides.
    void showOrHiddenImmersivePlayerVC();
    void hideImmersivePlayerVC(); // which may still be coming: a page is wanted
    // Toggles that come in a burst act once.
    void showOrHiddenPlayList() { playListToggle_.start(); }
    void closePanels(); // at once: something else takes the window

protected:
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void debounceShowOrHiddenPlayList();
    void closePlayList();

    const Parts parts_;
    QWidget* immersivePlayerVC_ = nullptr;
    QPropertyAnimation slide_;
    bool presented_ = false;
    QPointer<QWidget> focusBefore_; // the immersive player
    std::unique_ptr<LQWindow> playListWindow_;
    QTimer playListToggle_;
};
