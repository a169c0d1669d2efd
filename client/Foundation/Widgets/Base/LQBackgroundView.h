#pragma once

#include <QWidget>

// Lies over other views and keeps every mouse event from them.
class LQBackgroundView : public QWidget {
    Q_OBJECT
public:
    explicit LQBackgroundView(QWidget* parent = nullptr) : QWidget(parent) { setCursor(Qt::ArrowCursor); }

protected:
    bool event(QEvent* event) override;
};
