#pragma once

#include <QWidget>

class QMimeData;

// Lies over the whole window while a file or a folder is dragged across it.
// Takes one at a time.
class LQDragDropView : public QWidget {
    Q_OBJECT
public:
    explicit LQDragDropView(QWidget* window);

    // The one dragged file's path; null for anything else.
    static QString draggedFile(const QMimeData* data);

signals:
    void fileDropped(const QString& path);

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};
