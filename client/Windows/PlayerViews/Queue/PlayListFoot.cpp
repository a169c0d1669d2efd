#include "PlayListFoot.h"

#include "LQPlayListVC.h"
#include "Widgets/Style/LQStyle.h"

#include <QMoveEvent>
#include <QPainter>

PlayListFoot::PlayListFoot(QWidget* panel, const QRect& place, QWidget* parent) : QWidget(parent) {
    setGeometry(place);
    panel->installEventFilter(this);
    connect(panel, &QObject::destroyed, this, &QObject::deleteLater);
}

bool PlayListFoot::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Move) {
        const auto* const slid = static_cast<QMoveEvent*>(event);
        move(x() + slid->pos().x() - slid->oldPos().x(), y());
    }
    return false;
}

void PlayListFoot::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const int left = LQPlayListVC::paintSide(painter, height());
    painter.fillRect(rect().adjusted(left, 0, 0, 0), LQStyle::currentStyle()->CC1);
}
