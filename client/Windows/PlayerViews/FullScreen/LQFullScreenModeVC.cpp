/*
 * Spreads the blurred cover over the whole view, keeps the player panel in its centre and shows
 * the window buttons only around pointer movement. The panel's cover signal feeds the background.
 * An event filter on the native window shows the buttons and starts a timer, which hides them
 * again.
 */
#include "LQFullScreenModeVC.h"

#include "LQFullScreenModePlayerView.h"
#include "PlayerViews/Song/BlurredCover.h"
#include "Widgets/Window/LQWindowControlView.h"
#include "platform/WindowEffects.h"

#include <QKeyEvent>
#include <QWindow>

namespace {
constexpr int controlsStay = 2000; // ms after the last move
}

LQFullScreenModeVC::LQFullScreenModeVC(QWidget* parent)
    : QWidget(parent), backgroundImage_(new BlurredCover(this)),
      playerView_(new LQFullScreenModePlayerView(this)), windowControlView_(new LQWindowControlView(this)) {
    windowControlView_->setGeometry(16, 10, 56, 16);
    windowControlView_->hide();
    setFocusPolicy(Qt::ClickFocus);
    // Dark in both styles: the texts on it are white.
    backgroundImage_->setVeil(QColor(0, 0, 0, 179));
    connect(playerView_, &LQFullScreenModePlayerView::coverChanged, this, [this](const QImage& cover) {
        backgroundImage_->setImage(cover);
        backgroundImage_->setVeil(cover.isNull() ? QColor(0x1C1C1E) : QColor(0, 0, 0, 179));
    });
}

void LQFullScreenModeVC::resizeEvent(QResizeEvent*) {
    backgroundImage_->setGeometry(rect());
    // The panel has fixed its own size, so only its position follows the view.
    QRect place = playerView_->rect();
    place.moveCenter(rect().center());
    playerView_->move(place.topLeft());
}

void LQFullScreenModeVC::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    setFocus();
    // Done here because the native window exists by the time of showing. Showing again does not
    // add a second entry: Qt keeps a filter object once per watched object.
    window()->windowHandle()->installEventFilter(this); // which sees every move of the pointer
}

bool LQFullScreenModeVC::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseMove) {
        windowControlView_->show();
        // Starting a running timer sets it back: moves at 0 and 1500 ms hide the buttons at 3500.
        rest_.start(controlsStay, this);
    }
    return false;
}

void LQFullScreenModeVC::timerEvent(QTimerEvent*) {
    // The timer is left running, so a pointer resting on the buttons is looked at again every two
    // seconds.
    if (windowControlView_->underMouse())
        return;
    rest_.stop();
    windowControlView_->hide();
}

void LQFullScreenModeVC::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        platform::changeState(window(), Qt::WindowFullScreen, false);
    else
        QWidget::keyPressEvent(event);
}
