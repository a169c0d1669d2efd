#pragma once

#include <QPoint>
#include <QWidget>

// Lets a view be dragged around, never out of its parent. A press that doesn't
// move stays a click.
class LQPanGesture : public QObject {
    Q_OBJECT
public:
    static void addInsideOfSuperBounds(QWidget* view);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit LQPanGesture(QWidget* view);

    QPoint grabbedAt_;
    bool dragging_ = false;
};
