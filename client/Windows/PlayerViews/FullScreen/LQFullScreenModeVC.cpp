#include "LQFullScreenModeVC.h"

#include "LQFullScreenModePlayerView.h"
#include "PlayerViews/Song/BlurredCover.h"

#include <QKeyEvent>

LQFullScreenModeVC::LQFullScreenModeVC(QWidget* parent)
    : QWidget(parent), backgroundImage_(new BlurredCover(this)),
      playerView_(new LQFullScreenModePlayerView(this)) {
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
    QRect place = playerView_->rect();
    place.moveCenter(rect().center());
    playerView_->move(place.topLeft());
}

void LQFullScreenModeVC::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    setFocus();
}

void LQFullScreenModeVC::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        window()->setWindowState(window()->windowState() & ~Qt::WindowFullScreen);
    else
        QWidget::keyPressEvent(event);
}
