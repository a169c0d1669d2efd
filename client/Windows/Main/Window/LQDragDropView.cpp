#include "LQDragDropView.h"

#include "Widgets/Style/LQStyle.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QUrl>

using namespace Qt::StringLiterals;

LQDragDropView::LQDragDropView(QWidget* window) : QWidget(window) {
    setAcceptDrops(true);
    hide();
}

QString LQDragDropView::draggedFile(const QMimeData* data) {
    const QList<QUrl> urls = data->urls();
    return urls.size() == 1 && urls[0].isLocalFile() ? urls[0].toLocalFile() : QString();
}

void LQDragDropView::dragEnterEvent(QDragEnterEvent* event) {
    if (!draggedFile(event->mimeData()).isNull())
        event->acceptProposedAction();
}

void LQDragDropView::dragLeaveEvent(QDragLeaveEvent*) {
    hide();
}

void LQDragDropView::dropEvent(QDropEvent* event) {
    hide();
    const QString file = draggedFile(event->mimeData());
    if (file.isNull())
        return;
    event->acceptProposedAction();
    emit fileDropped(file);
}

void LQDragDropView::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QColor ground = style->CC1;
    ground.setAlphaF(0.85f);
    painter.fillRect(rect(), ground);
    painter.setPen(QPen(style->CA0, 2, Qt::DashLine, Qt::RoundCap));
    painter.drawRoundedRect(QRectF(rect()).adjusted(24, 24, -24, -24), 8, 8);
    painter.setPen(style->CB0);
    painter.setFont(style->F18);
    painter.drawText(rect(), Qt::AlignCenter, u"松开即可导入并播放"_s);
}
