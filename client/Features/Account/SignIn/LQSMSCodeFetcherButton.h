#pragma once

#include "Widgets/Button/LQStyledButtons.h"

#include <QTimer>

// Asks for a code by text message; once one was sent it counts down, disabled,
// until the next may be asked for.
class LQSMSCodeFetcherButton : public LQPrimaryButton {
    Q_OBJECT
public:
    explicit LQSMSCodeFetcherButton(QWidget* parent = nullptr);

    // Seconds; 0 ends it at once.
    void setCountdown(int seconds);
    int countdown() const { return countdown_; }

    QSize sizeHint() const override { return {100, 36}; }

private:
    int countdown_ = 0;
    QTimer timer_;
};
