#pragma once

#include <QPointer>
#include <QWidget>

// Lets another object answer for everything that is dragged over a view or
// dropped onto it. That object gets the view's own events, with places in the
// view: a widget in its dragEnterEvent() and so on, any other object in its
// event(), where false leaves the view to answer. A later target replaces the
// earlier one; once it is gone the view answers again.
class LQDragForwarding : public QObject {
    Q_OBJECT
public:
    static void forward(QWidget* view, QObject* target);

protected:
    bool eventFilter(QObject* view, QEvent* event) override;

private:
    using QObject::QObject;

    QPointer<QObject> target_;
};
