#include "LQSMSCodeFetcherButton.h"

using namespace Qt::StringLiterals;

LQSMSCodeFetcherButton::LQSMSCodeFetcherButton(QWidget* parent) : LQPrimaryButton(parent) {
    setCornerRadius(2);
    connect(&timer_, &QTimer::timeout, this, [this] { setCountdown(countdown_ - 1); });
    setCountdown(0);
}

void LQSMSCodeFetcherButton::setCountdown(int seconds) {
    countdown_ = seconds;
    setEnabled(seconds == 0);
    setTitle(seconds == 0 ? u"获取验证码"_s : u"%1s"_s.arg(seconds));
    if (seconds == 0)
        timer_.stop();
    else if (!timer_.isActive())
        timer_.start(1000);
}
