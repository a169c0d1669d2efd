#pragma once

#include <QObject>
#include <QPointer>

class QWidget;
class QWindow;

// Whether a view can be seen, for what need not go on behind the listener's back.
// A minimised window's views are still visible() to Qt, and so are those of a
// window on another workspace.
class LQSight : public QObject {
    Q_OBJECT
public:
    explicit LQSight(QWidget* view); // which owns it

    bool isSeen() const { return isSeen_; }

signals:
    void changed(bool isSeen);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void update();

    QWidget& view_;
    QPointer<QWindow> window_;
    bool isSeen_ = false;
};
