#pragma once

#include "Widgets/Window/WindowDrag.h"

#include <QWidget>

class LQDragDropView;
class WindowEdge;

// The frame of the application's main window: no title bar, rounded corners,
// dragged by its background, resized at its edges.
class LQMainWindow : public QWidget {
    Q_OBJECT
public:
    LQMainWindow();

    // Shown in place of the one before, which is hidden but kept.
    void setContentView(QWidget* view);
    QWidget* contentView() const { return content_; }

    bool fillsScreen() const { return isFullScreen() || isMaximized(); }

signals:
    void firstPainted(); // it can be seen now
    void closed();
    void willEnterFullScreen();
    void willExitFullScreen();
    void fileDropped(const QString& path);

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;

private:
    bool isHandle(const QMouseEvent* event) const; // of the window, to drag it by
    void showResizeCursor(Qt::Edges edges);
    Qt::Edges edgesAt(const QPointF& position) const;
    double cornerRadius() const { return fillsScreen() ? 0 : 5; }

    bool painted_ = false;
    WindowDrag drag_;
    QWidget* content_ = nullptr;
    QPointer<QWidget> focusBefore_; // in the content before this one
    LQDragDropView* dropView_;
    WindowEdge* edge_;
    Qt::Edges cursorEdges_;
};
