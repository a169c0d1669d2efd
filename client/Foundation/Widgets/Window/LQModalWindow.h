#pragma once

#include "LQWindow.h"

// A modal window that frames any view with a close button and, above it, the
// view's window title.
class LQModalWindow : public LQWindow {
    Q_OBJECT
public:
    LQModalWindow() : LQWindow(Modal) {}
    void setContentView(QWidget* view) override;
};
