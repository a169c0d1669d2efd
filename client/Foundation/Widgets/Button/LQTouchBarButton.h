#pragma once

#include <QPushButton>

// The desktop's own push button with a picture, in the size that touch bars take.
class LQTouchBarButton : public QPushButton {
    Q_OBJECT
public:
    explicit LQTouchBarButton(QWidget* parent = nullptr) : QPushButton(parent) { setFixedSize(72, 30); }
};
